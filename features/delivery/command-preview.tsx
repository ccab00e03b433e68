/*
 * Shows the packet text that an action sends, and the switch that turns such previews on or off.
 * Both components read showServiceCommands from the engine's config; the switch writes it with
 * updateConfig, and a preview draws nothing while it is off.
 */
import { Text, View } from 'react-native';
import { formatAddressee, formatCallsign } from '../../core';
import { useEngine } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { fonts, makeStyles, radius, Touchable } from '../../ui';

interface CommandPreviewProps {
  readonly addressee: string;
  readonly text: string;
  /**
   * Left out or empty, it adds no line.
   */
  readonly note?: string;
}

/** The packet behind an action, for those who want to learn the commands or to check them. */
export function CommandPreview({ addressee, text, note }: CommandPreviewProps) {
  const styles = useStyles();
  const t = useT();
  const { config, configured, identity } = useEngine();
  // Stands after the hooks, since React needs the same hooks to run on every render, shown or not.
  if (!config.showServiceCommands) return null;
  // Before the station is configured, a translated placeholder stands in for the callsign.
  const who = configured ? formatCallsign(identity) : t('commandPreview.yourCallsign');
  return (
    <View style={styles.card}>
      <Text style={styles.label}>{t('commandPreview.willSendAs', { who })}</Text>
      <Text selectable style={styles.line}>
        {`:${formatAddressee(addressee)}:${text}`}
      </Text>
      {note ? <Text style={styles.note}>{note}</Text> : null}
    </View>
  );
}

/** Shows or hides every preview. */
export function CommandVisibilityToggle() {
  const styles = useStyles();
  const t = useT();
  const { config, updateConfig } = useEngine();
  const shown = config.showServiceCommands;
  // Negates the newest config and not the one of this render, so two quick presses cancel each
  // other instead of writing the same value twice.
  const flip = () => updateConfig((newest) => ({ showServiceCommands: !newest.showServiceCommands }));
  // The pill is small, so hitSlop lets presses count up to 8 points outside it.
  return (
    <Touchable
      role="switch"
      aria-checked={shown}
      aria-label={t('commandPreview.toggleAccessibilityLabel')}
      hitSlop={8}
      onPress={() => detached('commandPreview.toggle', flip())}
      style={[styles.toggle, shown && styles.toggleOn]}
    >
      <Text style={[styles.toggleLabel, shown && styles.toggleLabelOn]}>{t('commandPreview.cmdLabel')}</Text>
    </Touchable>
  );
}

/**
 * The "On" styles are laid over their base styles and name only the colours that differ.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  card: { gap: 4, padding: 10, borderRadius: radius.control, backgroundColor: colors.surface },
  label: type.dataStrong,
  line: type.packet,
  note: type.caption,
  toggle: {
    paddingHorizontal: 9,
    paddingVertical: 3,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.border,
  },
  toggleOn: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  toggleLabel: { fontFamily: fonts.monoSemi, fontSize: 10, color: colors.neutral700 },
  toggleLabelOn: { color: colors.onBrand },
}));
