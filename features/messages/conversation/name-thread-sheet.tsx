/*
 * Lets the user give a conversation a name, change it or take it away. The sheet wraps a form
 * whose key is made of the identity and the current name, so a change of either starts the form
 * afresh with the right text. Saving passes the name to the engine, clearing passes null, and both
 * close the sheet.
 */
import { useState } from 'react';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { NameForm, onComputer, Sheet } from '../../../ui';

const LONGEST_NAME = 30;

interface NameThreadSheetProps {
  readonly visible: boolean;
  readonly threadId: string;
  /** Whom the conversation is with: a phone number, or the gateway's name for one. */
  readonly identity: string;
  readonly current: string | null;
  readonly onClose: () => void;
}

/** Names a conversation, on this device alone. */
export function NameThreadSheet({ visible, onClose, ...naming }: NameThreadSheetProps) {
  const t = useT();
  return (
    <Sheet visible={visible} onClose={onClose} label={t('nameThread.title')} keyboard>
      <NamingForm key={`${naming.identity} ${naming.current}`} {...naming} onClose={onClose} />
    </Sheet>
  );
}

function NamingForm({ threadId, identity, current, onClose }: Omit<NameThreadSheetProps, 'visible'>) {
  const t = useT();
  const setThreadName = useEngineValue((engine) => engine.setThreadName);
  // A current name equal to the identity is no given name: with both "5551234567" the field starts
  // empty, the number serves as placeholder and there is no button to clear.
  const given = current === identity ? null : current;
  const [name, setName] = useState(given ?? '');

  function save(chosen: string | null) {
    // The result isn't awaited, so the sheet closes at once whether or not the name has been
    // stored yet.
    detached('nameThread.setThreadName', setThreadName(threadId, chosen));
    onClose();
  }

  return (
    <NameForm
      title={t('nameThread.title')}
      caption={t(onComputer() ? 'nameThread.detail.computer' : 'nameThread.detail', { identity })}
      field={{
        value: name,
        onChangeText: setName,
        onSubmitEditing: () => save(name),
        placeholder: identity,
        autoCapitalize: 'words',
        maxLength: LONGEST_NAME,
      }}
      buttons={[
        { label: t('nameThread.cancel'), onPress: onClose },
        ...(given === null ? [] : [{ label: t('nameThread.clear'), onPress: () => save(null) }]),
        { label: t('nameThread.save'), tone: 'main', disabled: name.trim() === '', onPress: () => save(name) },
      ]}
    />
  );
}
