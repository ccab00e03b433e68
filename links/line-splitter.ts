/** Cuts received text into lines, however it comes in pieces. Lines end with LF or CR LF; empty ones are left out. */
export class LineSplitter {
  private readonly longest: number;
  private readonly onTooLong: (text: string) => void;
  private pending = '';

  /** What grows longer than `longest` without a line end is dropped and told of, and the next line begins. */
  constructor(longest: number, onTooLong: (text: string) => void) {
    this.longest = longest;
    this.onTooLong = onTooLong;
  }

  push(text: string): readonly string[] {
    const lines = (this.pending + text).split('\n');
    this.pending = lines.pop() ?? '';
    if (this.pending.length > this.longest) {
      this.onTooLong(this.pending);
      this.pending = '';
    }
    return lines.map((line) => (line.endsWith('\r') ? line.slice(0, -1) : line)).filter((line) => line !== '');
  }

  reset(): void {
    this.pending = '';
  }
}
