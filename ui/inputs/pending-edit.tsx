import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { TextInput, type TextInputProps } from 'react-native';
import { useOnceAttached } from '../../engine/use-engine';
import { textField } from '../../native/text-field';
import type { EndOfEditing } from '../../native/text-field/api';

/** The properties of a text field that call the handler when editing ends, with the final text in the event. */
export const endEditing = textField.endEditing;

/** The properties of a text field for callsigns: what is typed becomes capitals. */
export const capitals = textField.capitals;

/** The properties of a text field that can hold nothing but ASCII, if neither capitals nor a keyboard for figures say so. */
export const ascii = textField.ascii;

/** The properties of a view whose controls leave the focus with the field that is being edited. */
export const keepEditing = textField.keepEditing;

/** An edit that is typed now and saved later: when the field is left, at the latest when the screen is. */
export interface PendingEdit {
  edited(): void;
  commit(): void;
  /** Forgets the edit: the value came from elsewhere meanwhile. */
  drop(): void;
  leave(): void;
}

/** Called to save; `leaving` when the screen is being left with the edit still open. */
type EditOwner = (leaving: boolean) => void;

/**
 * A pending edit outside components, where nobody calls `leave` but its owner. `inTime` saves it at once or, while it can't
 * be saved, later: until then it may be dropped. Whoever types on meanwhile saves all of it in the end.
 */
export function trackPendingEdit(owner: EditOwner, inTime = (save: () => void) => save()): PendingEdit {
  let pending: object | null = null;
  const save = (leaving: boolean) => {
    const edit = pending;
    inTime(() => {
      if (pending === null || pending !== edit) return;
      pending = null;
      owner(leaving);
    });
  };
  return {
    edited: () => {
      pending = {};
    },
    commit: () => {
      if (pending) save(false);
      else owner(false);
    },
    drop: () => {
      pending = null;
    },
    leave: () => {
      if (pending) save(true);
    },
  };
}

/** One pending edit for the life of the component, left when the component goes. */
export function usePendingEdit(owner: EditOwner): PendingEdit {
  const latest = useLatest(owner);
  const onceAttached = useOnceAttached();
  const [edit] = useState(() => trackPendingEdit((leaving) => latest.current(leaving), onceAttached));
  useCommitOnLeave(edit.leave);
  useEffect(() => {
    globalThis.addEventListener?.('pagehide', edit.leave);
    return () => globalThis.removeEventListener?.('pagehide', edit.leave);
  }, [edit]);
  return edit;
}

/** Calls the newest callback once, when the component goes. */
export function useCommitOnLeave(callback: () => void): void {
  const latest = useLatest(callback);
  useEffect(() => () => latest.current(), [latest]);
}

function useLatest<Value>(value: Value) {
  const latest = useRef(value);
  latest.current = value;
  return latest;
}

interface CommitTextInputProps extends Omit<TextInputProps, 'value' | 'defaultValue'> {
  readonly stored: string;
  readonly onCommit: (text: string) => void;
}

/**
 * A text field over a stored value: it saves what was typed when the field or the screen is left. When the stored value
 * changes meanwhile, that one shows and what was typed is forgotten.
 */
export function CommitTextInput({ stored, onCommit, onChangeText, ...rest }: CommitTextInputProps) {
  const text = useRef(stored);
  const [shown, setShown] = useState({ stored, turn: 0 });
  // What stands in the field already needs no new one, which would lose the focus.
  if (stored !== shown.stored) setShown({ stored, turn: shown.turn + (stored === text.current ? 0 : 1) });
  const edit = usePendingEdit(() => onCommit(text.current));

  useLayoutEffect(() => {
    edit.drop();
    text.current = stored;
  }, [edit, stored]);

  function change(typed: string) {
    text.current = typed;
    edit.edited();
    onChangeText?.(typed);
  }

  function end(event: EndOfEditing) {
    text.current = event.nativeEvent.text;
    edit.commit();
  }

  return <TextInput key={shown.turn} defaultValue={stored} onChangeText={change} {...endEditing(end)} {...rest} />;
}
