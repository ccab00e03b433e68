/** Answers whether it dealt with the press; otherwise the press goes on to the handler before it. */
export type BackHandler = () => boolean;

export interface BackButton {
  /** Returns the function that removes the handler. */
  watch(handler: BackHandler): () => void;
}
