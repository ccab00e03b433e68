/*
 * Shows a labelled identifier on a single line that scrolls sideways, with a button beside it that
 * gets the whole value to copy, however much of it is in view.
 */
import { ScrollView, Text, View } from 'react-native';
import { CopyButton, makeStyles, useShared, useTheme } from '../../ui';

interface CopyableIdProps {
  readonly label: string;
  readonly value: string;
}

/** A long identifier, to be read whole or copied. */
export function CopyableId({ label, value }: CopyableIdProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={shared.block}>
      <Text style={type.bodyStrong}>{label}</Text>
      <View style={styles.row}>
        <ScrollView
          horizontal
          nestedScrollEnabled
          showsHorizontalScrollIndicator={false}
          style={styles.box}
          contentContainerStyle={styles.line}
        >
          <Text selectable numberOfLines={1} style={type.data}>
            {value}
          </Text>
        </ScrollView>
        <CopyButton text={value} />
      </View>
    </View>
  );
}

/**
 * The box takes the width that the button leaves, so a long value scrolls inside it and doesn't
 * push the button out. Its height is fixed, and the line is centred in it.
 */
const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  box: { flex: 1, height: 34 },
  line: { alignItems: 'center' },
}));
