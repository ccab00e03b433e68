/**
 * What a page's field for Japanese, say, makes of keys before they are letters: Enter ends a word there, and the arrows
 * lead through its writings, and no more.
 */
export function takenByInputMethod(event: object): boolean {
  const { isComposing, keyCode } = event as KeyboardEvent;
  // Safari tells of the key that ends a word when the word has ended already. Its code still gives it away.
  return isComposing || keyCode === 229;
}
