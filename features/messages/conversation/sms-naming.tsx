/*
 * Builds the menu entries that name the other side of a text-message conversation, along with the
 * sheets those entries open. One `open` state decides which sheet is visible, so the two are never
 * open together. The thread's peer is first turned into a phone number with the help of the
 * gateway's saved aliases, and the alias entry and its sheet exist only when that succeeds.
 */
import { type ReactNode, useState } from 'react';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Thread } from '../../../storage';
import type { SheetAction } from '../../../ui';
import { onComputer } from '../../../ui';
import { aliasForNumber } from '../../services/sms-aliases';
import { NameThreadSheet } from './name-thread-sheet';
import { SaveAliasSheet } from './save-alias-sheet';
import { phoneNumberOf, useSmsAliases, useSmsGateway } from './sms-gateway';

/** What the menu of a conversation by text message has to name the other side, and the sheets behind it. */
export function useSmsNaming(thread: Thread): { readonly actions: readonly SheetAction[]; readonly sheets: ReactNode } {
  const t = useT();
  const isSms = thread.kind === 'sms';
  const gateway = useSmsGateway();
  // Called ahead of the early return so that the hooks run in the same order for every kind of
  // thread; other kinds pass null in place of the gateway.
  const aliases = useSmsAliases(isSms ? gateway : null);
  const [open, setOpen] = useState<'name' | 'alias' | null>(null);
  if (!isSms) return { actions: [], sheets: null };

  const recipient = thread.peer;
  // A peer such as `5551234`, seven digits or more, is taken as the number itself; anything else
  // is looked up as an alias. Falsy without a gateway or for an unknown name.
  const number = gateway && phoneNumberOf(recipient, aliases);
  const alias = number && aliasForNumber(aliases, number)?.name;
  const actions: SheetAction[] = [
    {
      label: t('thread.action.name'),
      detail: t(onComputer() ? 'thread.action.nameDetail.computer' : 'thread.action.nameDetail', { number: recipient }),
      onPress: () => setOpen('name'),
    },
  ];
  if (number) {
    actions.push({
      label: alias ? t('thread.action.changeAlias', { alias }) : t('thread.action.saveAlias'),
      detail: alias ? t('thread.action.changeAliasDetail', { alias }) : t('thread.action.saveAliasDetail', { number }),
      onPress: () => setOpen('alias'),
    });
  }
  const close = () => setOpen(null);
  return {
    actions,
    sheets: (
      <>
        <NameThreadSheet
          visible={open === 'name'}
          threadId={thread.id}
          identity={recipient}
          current={thread.displayName}
          onClose={close}
        />
        {number && <SaveAliasSheet visible={open === 'alias'} number={number} onClose={close} />}
      </>
    ),
  };
}
