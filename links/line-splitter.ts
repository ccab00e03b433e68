/** Cuts received text into lines, however it comes in pieces. Lines end with LF or CR LF; empty ones are left out. */
export class LineSplitter {
  private readonly longest: number;
  private readonly onTooLong: (text: string) => void;
  private pending = '';

  /** What is longer than `longest` is dropped and told of, whether its end has come or not. */
  constructor(longest: number, onTooLong: (text: string) => void) {
    this.longest = longest;
    this.onTooLong = onTooLong;
  }

  push(text: string): readonly string[] {
    const lines = (this.pending + text).split('\n').map((line) => {
      if (line.length <= this.longest) return line;
      this.onTooLong(line);
      return '';
    });
    this.pending = lines.pop() ?? '';
    return lines.map((line) => (line.endsWith('\r') ? line.slice(0, -1) : line)).filter((line) => line !== '');
  }

  reset(): void {
    this.pending = '';
  }
}
