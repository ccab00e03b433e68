/** Takes away what lies below a frequency: the hum of the mains, and the offset that many sound cards have. */
export class HighPass {
  private readonly gain: number;
  private readonly feedback: readonly [number, number];
  private readonly inputs: [number, number] = [0, 0];
  private readonly outputs: [number, number] = [0, 0];

  constructor(hz: number, sampleRate: number) {
    const k = Math.tan((Math.PI * hz) / sampleRate);
    this.gain = 1 / (1 + Math.SQRT2 * k + k * k);
    this.feedback = [2 * (k * k - 1) * this.gain, (1 - Math.SQRT2 * k + k * k) * this.gain];
  }

  push(block: Float32Array): Float32Array {
    const { gain, feedback, inputs, outputs } = this;
    return block.map((sample) => {
      const passed = gain * (sample - 2 * inputs[0] + inputs[1]) - feedback[0] * outputs[0] - feedback[1] * outputs[1];
      inputs[1] = inputs[0];
      inputs[0] = sample;
      outputs[1] = outputs[0];
      outputs[0] = passed;
      return passed;
    });
  }
}
