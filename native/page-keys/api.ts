/** Answers whether it dealt with the key; otherwise the browser does. */
type KeyHandler = (event: KeyboardEvent) => boolean;

export interface PageKeys {
  /** Tells of every key that no text field takes, wherever the focus is. Returns the function that ends it. */
  watch(handler: KeyHandler): () => void;
}
