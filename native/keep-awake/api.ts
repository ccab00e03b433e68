/** Keeps the screen from going dark while any tag is held. Both fail with the platform's own error. */
export interface KeepAwake {
  activate(tag: string): Promise<void>;
  deactivate(tag: string): Promise<void>;
}
