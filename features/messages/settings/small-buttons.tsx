/*
 * Lays out small buttons in a row that wraps, leaving out the entries that a caller's condition
 * has turned into false.
 */
import { View } from 'react-native';
import { SmallButton } from '../../../ui';

interface OfferedButton {
  /**
   * Also the React key, so no two buttons in one row may have the same label.
   */
  readonly label: string;
  readonly destructive?: boolean;
  readonly onPress: () => void;
}

/** A row of buttons that wraps. What is false isn't offered now. */
export function SmallButtons({ buttons }: { readonly buttons: readonly (OfferedButton | false)[] }) {
  const offered = buttons.filter((button) => button !== false);
  return (
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: 8 }}>
      {offered.map(({ label, destructive = false, onPress }) => (
        <SmallButton key={label} label={label} tone={destructive ? 'danger' : 'normal'} onPress={onPress} />
      ))}
    </View>
  );
}
