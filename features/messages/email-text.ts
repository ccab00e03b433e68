/** E-mail is stored as one text, whose first line is the subject. */
export interface EmailText {
  readonly subject: string;
  readonly body: string;
}

export function splitEmailText(text: string): EmailText {
  const end = text.indexOf('\n');
  if (end < 0) return { subject: '', body: text };
  return { subject: text.slice(0, end).trim(), body: text.slice(end + 1).trim() };
}
