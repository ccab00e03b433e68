import { requireOptionalNativeModule } from 'expo';
import type { Clipboard } from './api';

interface ClipboardModule {
  setStringAsync?(text: string, options: object): Promise<boolean>;
}

/** Looked for once; importing the package itself fails where the app was built without it. */
let found: ClipboardModule | null | undefined;

function clipboardModule(): ClipboardModule | null {
  if (found === undefined) {
    const module = requireOptionalNativeModule<ClipboardModule>('ExpoClipboard');
    found = module?.setStringAsync ? module : null;
  }
  return found;
}

export const clipboard: Clipboard = {
  available: () => clipboardModule() !== null,
  setText: async (text) => (await clipboardModule()?.setStringAsync?.(text, {})) ?? false,
};
