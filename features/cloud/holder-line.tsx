import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/i18n-provider';
import { useNow, useTheme } from '../../ui';
import { holderLine, type Tone } from './holder-words';

export const HOLDER_LINE_MS = 10_000;

/** How the user's device that is on the air as the station is doing. Nothing while that is this one, or none. */
export function HolderLine({ style }: { readonly style?: StyleProp<TextStyle> }) {
  const t = useT();
  const { type } = useTheme();
  const toneColor = useToneColor();
  const lease = useEngineValue((engine) => engine.lease);
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const now = useNow(lease.kind === 'elsewhere', HOLDER_LINE_MS);
  const line = holderLine(lease, holder, now, t);
  return line && <Text style={[type.caption, { color: toneColor(line.tone) }, style]}>{line.text}</Text>;
}

export function useToneColor(): (tone: Tone) => string {
  const { colors, stateColors } = useTheme();
  return (tone) =>
    ({ ok: stateColors.delivered, warn: colors.brand700, bad: stateColors.failed, plain: colors.neutral600 })[tone];
}
