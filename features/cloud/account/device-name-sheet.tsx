/*
 * Shows a sheet for one device, in which its name can be changed or cleared and, unless it is the
 * current device, the device removed. Nothing is sent from here: the results go to the callbacks,
 * and the owner closes the sheet by passing a null device. The typed text and the armed state of
 * the removal live inside the form and vanish with it.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import type { AccountDevice } from '../../../engine/features/cloud';
import { useT } from '../../../foundation/locale/i18n-provider';
import { makeStyles, NameForm, onComputer, Sheet, Touchable, useTheme } from '../../../ui';
import { platformWord } from './device-words';

/**
 * Limits the text as typed, so spaces that are trimmed later count too.
 */
const DEVICE_NAME_MAX = 40;

interface DeviceFormProps {
  readonly device: AccountDevice;
  readonly onClose: () => void;
  /** Null takes the name away. */
  readonly onSave: (name: string | null) => void;
  /**
   * Called on the second press only.
   */
  readonly onRemove: () => void;
}

/**
 * Null means closed, which is why the form's own non-null `device` is left out and declared anew.
 */
interface DeviceNameSheetProps extends Omit<DeviceFormProps, 'device'> {
  readonly device: AccountDevice | null;
}

/** Names a device of the account, or signs another one out of it. */
export function DeviceNameSheet({ device, ...actions }: DeviceNameSheetProps) {
  // The form is keyed by device id, so text typed for one device never shows up under another, and
  // a null device drops the form with its state.
  const t = useT();
  return (
    <Sheet
      visible={device !== null}
      onClose={actions.onClose}
      label={t('devices.rename.title')}
      keyboard
      dismissOnSwipeDown
    >
      {device && <DeviceForm key={device.id} device={device} {...actions} />}
    </Sheet>
  );
}

function DeviceForm({ device, onClose, onSave, onRemove }: DeviceFormProps) {
  const t = useT();
  // An unnamed device starts with an empty field, and the platform word stands in as placeholder.
  const [typed, setTyped] = useState(device.name ?? '');
  const name = typed.trim();

  function save() {
    // Enter reaches this even while the save button is disabled, so the check is repeated. '  '
    // trims to '' and saves nothing; taking a name away has its own button, which passes null.
    if (name !== '') onSave(name);
  }

  return (
    <>
      <NameForm
        title={t('devices.rename.title')}
        caption={t('devices.rename.detail')}
        field={{
          value: typed,
          onChangeText: setTyped,
          onSubmitEditing: save,
          submitBehavior: 'submit',
          placeholder: platformWord(device, t),
          autoCapitalize: 'words',
          maxLength: DEVICE_NAME_MAX,
        }}
        buttons={[
          { label: t('devices.rename.cancel'), onPress: onClose },
          ...(device.name === null ? [] : [{ label: t('devices.rename.clear'), onPress: () => onSave(null) }]),
          { label: t('devices.rename.save'), tone: 'main', disabled: name === '', onPress: save },
        ]}
      />
      {!device.current && <Removal onRemove={onRemove} />}
    </>
  );
}

/** A second press removes the device. */
function Removal({ onRemove }: Pick<DeviceFormProps, 'onRemove'>) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Starts unarmed whenever the form is made anew, so a first press on one device cannot count for
  // another.
  const [armed, setArmed] = useState(false);
  const again = onComputer() ? 'devices.remove.confirm.computer' : 'devices.remove.confirm';
  return (
    <View style={styles.removal}>
      <Touchable role="button" hitSlop={8} onPress={armed ? onRemove : () => setArmed(true)} style={styles.remove}>
        <Text style={styles.removeText}>{t(armed ? again : 'devices.remove')}</Text>
      </Touchable>
      <Text style={type.caption}>{t('devices.remove.detail')}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  removal: {
    gap: 4,
    marginTop: 16,
    marginHorizontal: 18,
    paddingTop: 12,
    borderTopWidth: 1,
    borderTopColor: colors.dividerSoft,
  },
  remove: { alignSelf: 'flex-start', paddingVertical: 6 },
  removeText: { ...type.bodyStrong, color: stateColors.failed },
}));
