/** Cuts received text into lines, however it comes in pieces. Lines end with LF or CR LF; empty ones are left out. */
export class LineSplitter {
  private readonly longest: number;
  private readonly onTooLong: (text: string) => void;
  private pending = '';
  /** The end of a line that was too long has yet to come. */
  private isDropping = false;

  /** A line longer than `longest` is dropped as a whole and told of once, whether its end has come or not. */
  constructor(longest: number, onTooLong: (text: string) => void) {
    this.longest = longest;
    this.onTooLong = onTooLong;
  }

  push(text: string): readonly string[] {
    const pieces = (this.pending + text).split('\n');
    const lines = pieces.map((line, place) => {
      const isRest = this.isDropping;
      const isTooLong = isRest || line.length > this.longest;
      this.isDropping = isTooLong && place === pieces.length - 1;
      if (isTooLong && !isRest) this.onTooLong(line);
      return isTooLong ? '' : line;
    });
    this.pending = lines.pop() ?? '';
    return lines.map((line) => (line.endsWith('\r') ? line.slice(0, -1) : line)).filter((line) => line !== '');
  }

  reset(): void {
    this.pending = '';
    this.isDropping = false;
  }
}
