/** The power of every tone in a piece of sound. */
export class Spectrum {
  private readonly length: number;
  private readonly taper: Float32Array;
  private readonly cosines: Float32Array;
  private readonly sines: Float32Array;
  /** The places of the samples with their binary digits turned round, as the fast Fourier transform wants them. */
  private readonly places: Uint16Array;
  private readonly real: Float32Array;
  private readonly imaginary: Float32Array;

  /** The length is a power of two. */
  constructor(length: number) {
    this.length = length;
    const turns = Float32Array.from({ length }, (_, i) => (2 * Math.PI * i) / length);
    this.cosines = turns.map(Math.cos);
    this.sines = turns.map(Math.sin);
    this.taper = this.cosines.map((cosine) => (1 - cosine) / length);
    this.places = new Uint16Array(length);
    for (let i = 1; i < length; i++) this.places[i] = (this.places[i >> 1]! >> 1) | (i & 1 ? length >> 1 : 0);
    this.real = new Float32Array(length);
    this.imaginary = new Float32Array(length);
  }

  /** From `start` on. The tones are a whole number of waves each, from none to half the length. */
  powers(samples: Float32Array, start: number): Float32Array {
    const { length, taper, cosines, sines, places, real, imaginary } = this;
    for (let i = 0; i < length; i++) real[places[i]!] = taper[i]! * samples[start + i]!;
    imaginary.fill(0);
    for (let half = 1; half < length; half *= 2) {
      const turn = length / 2 / half;
      for (let group = 0; group < length; group += 2 * half) {
        for (let i = 0; i < half; i++) {
          const [one, other] = [group + i, group + i + half];
          const [cosine, sine] = [cosines[i * turn]!, sines[i * turn]!];
          const a = real[other]! * cosine + imaginary[other]! * sine;
          const b = imaginary[other]! * cosine - real[other]! * sine;
          real[other] = real[one]! - a;
          imaginary[other] = imaginary[one]! - b;
          real[one]! += a;
          imaginary[one]! += b;
        }
      }
    }
    return real.slice(0, length / 2 + 1).map((part, i) => part ** 2 + imaginary[i]! ** 2);
  }
}
