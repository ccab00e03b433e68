import { clipboard } from '../../native/clipboard';

export function clipboardAvailable(): boolean {
  return clipboard.available();
}

/** Whether the text is on the clipboard now. */
export async function copyText(text: string): Promise<boolean> {
  try {
    return clipboard.available() && (await clipboard.setText(text));
  } catch {
    return false;
  }
}
