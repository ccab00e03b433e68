export interface Contrast {
  /** Whether the system's settings ask for more contrast than usual. */
  wantsMore(): boolean;
  watch(onChange: () => void): () => void;
}
