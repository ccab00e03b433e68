import type { MovedNodeOperation } from './api';

/** On the type that all nodes share, so that it is guarded once however often the app's code is loaded. */
const GUARDED = Symbol.for('quilvane.translatedPageGuard');

export function guardMovedNodes(nodeType: typeof Node, report: (operation: MovedNodeOperation) => void): void {
  const shared = nodeType.prototype as Node & { [GUARDED]?: true };
  if (shared[GUARDED]) return;
  shared[GUARDED] = true;
  const { removeChild, insertBefore } = shared;

  shared.removeChild = function <Child extends Node>(this: Node, child: Child): Child {
    if (child.parentNode === this) return removeChild.call(this, child) as Child;
    report('removeChild');
    return child;
  };

  shared.insertBefore = function <Child extends Node>(this: Node, node: Child, reference: Node | null): Child {
    if (!reference || reference.parentNode === this) return insertBefore.call(this, node, reference) as Child;
    report('insertBefore');
    return insertBefore.call(this, node, null) as Child;
  };
}

/** Translators leave one of these on the page's root. */
export function pageIsTranslated({ classList }: { readonly classList?: Pick<DOMTokenList, 'contains'> }): boolean {
  return Boolean(classList?.contains('translated-ltr') || classList?.contains('translated-rtl'));
}
