import { smallFiles } from '../native/files';

/** One small text document, as a rule JSON, that a feature keeps between runs. Every operation goes to the file and may throw. */
export interface StateFileHandle {
  exists(): boolean;
  text(): Promise<string>;
  textSync(): string;
  /** Replaces the whole content at once, making missing folders. */
  write(text: string): void;
  delete(): void;
  /** Moves a file that makes no sense out of the way, so that the next write doesn't end what it held. */
  setAside(): void;
}

export function stateFile(name: string): StateFileHandle {
  const textSync = () => {
    const text = smallFiles.read('documents', name);
    if (text === null) throw new Error(`There is no file "${name}"`);
    return text;
  };
  return {
    exists: () => smallFiles.exists('documents', name),
    text: async () => textSync(),
    textSync,
    write: (text) => smallFiles.write('documents', name, text),
    delete: () => smallFiles.delete('documents', name),
    setAside: () => {
      smallFiles.setAside('documents', name);
    },
  };
}
