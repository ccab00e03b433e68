/** What a page's field for Japanese, say, makes of keys before they are letters: Enter ends a word there, and no more. */
export function takenByInputMethod({ isComposing, keyCode }: KeyboardEvent): boolean {
  // Safari tells of the key that ends a word when the word has ended already. Its code still gives it away.
  return isComposing || keyCode === 229;
}
