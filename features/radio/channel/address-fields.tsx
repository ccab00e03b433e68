/*
 * Shows a host field and a port field that edit one address. Typing changes only the two drafts
 * and marks an edit as pending; when that edit ends, both drafts go to the caller together. The
 * caller decides what is saved and answers with what the fields show next.
 */
import { TextInput, View } from 'react-native';
import { typedDigits } from '../../../foundation/in-ascii';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  ascii,
  endEditing,
  FieldHeading,
  makeStyles,
  useDraft,
  usePendingEdit,
  useShared,
  useTextScale,
} from '../../../ui';

export interface TypedAddress {
  readonly host: string;
  readonly port: string;
}

interface AddressFieldsProps {
  readonly stored: TypedAddress;
  readonly defaultPort: number;
  readonly autoFocus?: boolean;
  /** Answers what the fields show from now on; null leaves what was typed, for the user to put it right. */
  readonly onCommit: (typed: TypedAddress) => TypedAddress | null;
}

/** Where something is in the network: both fields are saved together, when one of them or the screen is left. */
export function AddressFields({ stored, defaultPort, autoFocus = false, onCommit }: AddressFieldsProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const [host, typeHost] = useDraft(stored.host);
  const [port, typePort] = useDraft(stored.port);
  const edit = usePendingEdit(() => {
    const shown = onCommit({ host, port });
    if (!shown) return;
    typeHost(shown.host);
    typePort(shown.port);
  });
  return (
    <View style={styles.address}>
      <View style={styles.host}>
        <FieldHeading label={t('channel.network.host')} />
        <TextInput
          aria-label={t('channel.network.host')}
          value={host}
          placeholder="192.168.1.50"
          {...ascii}
          autoFocus={autoFocus}
          autoCapitalize="none"
          autoCorrect={false}
          style={shared.input}
          onChangeText={(text) => {
            typeHost(text);
            edit.edited();
          }}
          {...endEditing(edit.commit)}
        />
      </View>
      <View style={{ width: 96 * useTextScale() }}>
        <FieldHeading label={t('channel.network.port')} />
        <TextInput
          aria-label={t('channel.network.port')}
          value={port}
          placeholder={String(defaultPort)}
          inputMode="numeric"
          style={shared.input}
          onChangeText={(text) => {
            // Five digits are enough for the highest port, 65535, but also for 70000, so the range
            // is left to onCommit.
            typePort(typedDigits(text, 5));
            edit.edited();
          }}
          {...endEditing(edit.commit)}
        />
      </View>
    </View>
  );
}

/**
 * The host takes the width that is left, starting from 140. Where the port doesn't fit beside it,
 * which comes sooner with large text because its width follows the text scale, it wraps to the
 * next line.
 */
const useStyles = makeStyles(() => ({
  address: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  host: { flexGrow: 1, flexShrink: 1, flexBasis: 140, minWidth: 0 },
}));
