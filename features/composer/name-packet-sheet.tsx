/*
 * Asks for a packet's name in a sheet with one text field and hands the result to the caller,
 * which does the saving and decides when the sheet closes. The outer component turns the mode into
 * a title; the inner form holds the text while it is typed.
 */
import { useState } from 'react';
import { useT } from '../../foundation/locale/i18n-provider';
import { NameForm, Sheet } from '../../ui';

const LONGEST_NAME = 40;

interface NamePacketSheetProps {
  readonly visible: boolean;
  /** A packet is saved for the first time, or gets another name. */
  readonly mode: 'save' | 'rename';
  readonly current: string;
  /** What the packet is called when the field is left empty. */
  readonly fallback: string;
  readonly onSave: (name: string) => void;
  readonly onClose: () => void;
}

export function NamePacketSheet({ visible, ...naming }: NamePacketSheetProps) {
  const t = useT();
  const { mode, current, onClose } = naming;
  const title = t(mode === 'save' ? 'composer.nameSheet.saveTitle' : 'composer.nameSheet.renameTitle');
  // The form is keyed by the current name because useState reads its initial value only on mount.
  // After a rename from "A" to "B", the new key mounts a form that starts at "B".
  return (
    <Sheet visible={visible} onClose={onClose} label={title} keyboard>
      <NamingForm key={current} {...naming} title={title} />
    </Sheet>
  );
}

type NamingFormProps = Omit<NamePacketSheetProps, 'visible' | 'mode'> & { readonly title: string };

function NamingForm({ title, current, fallback, onSave, onClose }: NamingFormProps) {
  const t = useT();
  const [name, setName] = useState(current);
  // A name of only spaces trims to nothing and becomes the fallback; " Net " is passed on as
  // "Net".
  const save = () => onSave(name.trim() || fallback);
  return (
    <NameForm
      title={title}
      caption={t('composer.nameSheet.detail', { fallback })}
      field={{
        'aria-label': t('composer.field.name'),
        value: name,
        onChangeText: setName,
        onSubmitEditing: save,
        placeholder: fallback,
        maxLength: LONGEST_NAME,
      }}
      buttons={[
        { label: t('common.cancel'), onPress: onClose },
        { label: t('common.save'), tone: 'main', onPress: save },
      ]}
    />
  );
}
