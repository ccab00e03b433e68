/*
 * Holds the rules for filtering conversations by kind: which kinds are offered and how many
 * conversations each has, whether a conversation passes, and how the choice is put into words. The
 * functions keep no state; the filter bar and the list call them with the same set of kinds.
 */
import { ALL_THREAD_KINDS } from '../../../engine/view-filter';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import type { Thread, ThreadKind } from '../../../storage';

/** One kind of conversation, as the filter offers it. */
export interface ThreadKindOption {
  readonly kind: ThreadKind;
  readonly labelKey: MessageKey;
  readonly detailKey: MessageKey;
  readonly count: number;
}

/**
 * Made once, in the order of `ALL_THREAD_KINDS`. `as const` keeps the keys as literal types, so a
 * kind without its texts in the catalog fails type checking.
 */
const THREAD_KIND_OPTIONS = ALL_THREAD_KINDS.map(
  (kind) => ({ kind, labelKey: `threadKind.${kind}`, detailKey: `threadKind.${kind}.detail` }) as const,
);

export function deriveThreadKindOptions(threads: readonly Pick<Thread, 'kind'>[]): readonly ThreadKindOption[] {
  // A kind without conversations stays in the list with a count of 0, and muted ones are counted
  // too.
  return THREAD_KIND_OPTIONS.map((option) => ({
    ...option,
    count: threads.filter(({ kind }) => kind === option.kind).length,
  }));
}

/** A muted board is out of the way until somebody asks for the bulletins alone. */
export function threadVisibleInList(
  { kind, muted }: Pick<Thread, 'kind' | 'muted'>,
  kinds: ReadonlySet<ThreadKind>,
): boolean {
  // A muted board is hidden with direct and bulletin chosen, and shown with bulletin alone.
  return kinds.has(kind) && (kind !== 'bulletin' || !muted || kinds.size === 1);
}

export function describeThreadKinds(
  options: readonly ThreadKindOption[],
  kinds: ReadonlySet<ThreadKind>,
  t: Translate,
): string {
  // Has to come before the comparison with the options: if there were none, 0 would equal 0 and
  // read as all.
  if (kinds.size === 0) return t('threadKind.none');
  if (kinds.size === options.length) return t('threadKind.all');
  if (kinds.size > 1) return t('threadKind.some', { count: kinds.size, total: options.length });
  // Exactly one kind is left here. If it isn't among the options, the general wording below is
  // used.
  const only = options.find(({ kind }) => kinds.has(kind));
  return t(only?.labelKey ?? 'threadKind.filtered');
}
