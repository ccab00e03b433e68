/*
 * Renders two sections for lists that Winlink keeps: the addresses that may write from the
 * internet, and the short names. Each holds only the typed text in its own state and takes the
 * rest from the desk it is given. They send by different routes. A change to the accept list is
 * rendered into a text and started as a job of the service, while a short name goes out as one
 * command, whose status appears below the buttons.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { SectionHeading, useShared } from '../../ui';
import { SendStatus } from '../delivery/send-status';
import { CommandButton } from '../services/command-button';
import { Field } from './field';
import { BUTTON_ROW, SmallButton } from './small-button';
import type { DeskProps } from './use-winlink-desk';
import { ACCEPT_LIST_ADDRESS, ACCEPT_LIST_SUBJECT, type AcceptListAction, acceptListJob } from './winlink-job';

/**
 * Shown only as a placeholder. It never becomes the value, so a field that displays it still
 * counts as blank and keeps its buttons off.
 */
const SAMPLE_ADDRESS = 'name@example.com';

/** Whose mail from the internet Winlink lets through. */
export function AcceptListSection({ desk }: DeskProps) {
  const shared = useShared();
  const t = useT();
  const [value, setValue] = useState('');
  const { commands, service } = desk;

  // Shared by all four buttons. The three that change the list are off while the field is blank,
  // but "list" can arrive with an empty value.
  function onAcceptList(action: AcceptListAction) {
    commands.say(null);
    const text = commands.render('compose', { recipient: ACCEPT_LIST_ADDRESS, subject: ACCEPT_LIST_SUBJECT });
    // Without a rendered text no job starts, and the typed address stays in the field.
    if (text === null) return;
    detached('winlink.acceptList', service.startJob(acceptListJob(text, action, value, timeOfDay())));
    // Asking for the list leaves a half-typed address in place for a later accept, reject or
    // delete.
    if (action !== 'list') setValue('');
  }

  return (
    <>
      <SectionHeading
        label={t('winlink.accept.heading')}
        info={{ text: t('winlink.accept.info'), placement: 'winlink-accept-list' }}
      />
      <View style={shared.block}>
        <Field
          label={t('winlink.accept.address')}
          value={value}
          onChangeText={setValue}
          placeholder={SAMPLE_ADDRESS}
          keyboardType="email-address"
        />
        <View style={BUTTON_ROW}>
          {(['accept', 'reject', 'delete'] as const).map((action) => (
            <SmallButton
              key={action}
              label={t(`winlink.accept.${action}`)}
              disabled={desk.isClosed || value.trim() === ''}
              style={{ flexGrow: 1 }}
              onPress={() => onAcceptList(action)}
            />
          ))}
        </View>
        <CommandButton label={t('winlink.accept.list')} disabled={desk.isClosed} onPress={() => onAcceptList('list')} />
      </View>
    </>
  );
}

/** Short names for addresses, which Winlink keeps. */
export function SavedNamesSection({ desk }: DeskProps) {
  const shared = useShared();
  const t = useT();
  const [name, setName] = useState('');
  const [address, setAddress] = useState('');
  const { commands } = desk;
  // Covers all three buttons, so no second command about short names leaves from here while one is
  // awaited. Saving also needs both fields and removing needs the name; three spaces trim to
  // nothing and count as blank.
  const isOff = desk.isClosed || desk.isAwaited('A', 'AL');

  // Handed to the save command as `onSent`, so the tap itself doesn't empty the fields. Removing
  // clears just the name, as it sends no address.
  function forget() {
    setName('');
    setAddress('');
  }

  return (
    <>
      <SectionHeading
        label={t('winlink.alias.heading')}
        info={{ text: t('winlink.alias.info'), placement: 'winlink-aliases' }}
      />
      <View style={shared.block}>
        <View style={{ flexDirection: 'row', gap: 10 }}>
          <Field share={2} label={t('winlink.alias.name')} value={name} onChangeText={setName} placeholder="sam" />
          <Field
            share={3}
            label={t('winlink.alias.address')}
            value={address}
            onChangeText={setAddress}
            placeholder={SAMPLE_ADDRESS}
            keyboardType="email-address"
          />
        </View>
        <View style={BUTTON_ROW}>
          <SmallButton
            label={t('winlink.alias.save')}
            sending={commands.sending === 'alias-add'}
            disabled={isOff || name.trim() === '' || address.trim() === ''}
            style={{ flexGrow: 1 }}
            onPress={() => commands.send('alias-add', { name, address }, { onSent: forget })}
          />
          <SmallButton
            label={t('winlink.alias.remove')}
            sending={commands.sending === 'alias-remove'}
            disabled={isOff || name.trim() === ''}
            style={{ flexGrow: 1 }}
            onPress={() => commands.send('alias-remove', { name }, { onSent: () => setName('') })}
          />
          <SmallButton
            label={t('winlink.alias.list')}
            sending={commands.sending === 'alias-list'}
            disabled={isOff}
            style={{ flexGrow: 1 }}
            onPress={() => commands.send('alias-list')}
          />
        </View>
        <SendStatus message={desk.sent('A', 'AL')} isClosed={desk.isClosed} />
      </View>
    </>
  );
}
