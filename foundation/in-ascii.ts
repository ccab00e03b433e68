/** What an input method makes of the keys for these signs, unless it takes them for a part of Latin words or numbers. */
const SIGNS: Readonly<Record<string, string>> = { '−': '-', ー: '-', '、': ',', '。': '.', '・': '/' };

/** A text as a keyboard without an input method would have typed it. One that needs more than ASCII stays as it is. */
export function inAscii(typed: string): string {
  const plain = typed.normalize('NFKC').replace(/[−ー、。・]/g, (sign) => SIGNS[sign] ?? sign);
  return /^[\s!-~]*$/.test(plain) ? plain : typed;
}

/** The digits of a text while it is typed. Those of an input method are wide ones until it has settled them. */
export function typedDigits(typed: string, most: number): string {
  return typed.replace(/[^\d０-９]/g, '').slice(0, most);
}
