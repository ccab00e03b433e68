/** Cuts received text into lines, however it comes in pieces. Lines end with LF or CR LF; empty ones are left out. */
export class LineSplitter {
  private readonly longest: number;
  private readonly onTooLong: (text: string) => void;
  private pending = '';
  /** The line under way is too long, and that has been told. */
  private isTold = false;

  /**
   * What grows longer than `longest` is dropped, and told of once until a line ends. The next piece begins a line of its
   * own: behind noise without an end often comes a packet.
   */
  constructor(longest: number, onTooLong: (text: string) => void) {
    this.longest = longest;
    this.onTooLong = onTooLong;
  }

  push(text: string): readonly string[] {
    const pieces = (this.pending + text).split('\n');
    const lines = pieces.map((line, place) => {
      const isTooLong = line.length > this.longest;
      if (isTooLong && !this.isTold) this.onTooLong(line);
      this.isTold = (isTooLong || this.isTold) && place === pieces.length - 1;
      return isTooLong ? '' : line;
    });
    this.pending = lines.pop() ?? '';
    return lines.map((line) => (line.endsWith('\r') ? line.slice(0, -1) : line)).filter((line) => line !== '');
  }

  reset(): void {
    this.pending = '';
    this.isTold = false;
  }
}
