import { type StyleProp, Text, type TextStyle } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useNow, useTheme } from '../../../ui';
import { holderLine, type Tone, type TonedText } from './holder-words';

export const HOLDER_LINE_MS = 10_000;

/** How the user's device that is on the air as the station is doing. Nothing while that is this one, or none. */
export function HolderLine({ style }: { readonly style?: StyleProp<TextStyle> }) {
  const t = useT();
  const { type } = useTheme();
  const lease = useEngineValue((engine) => engine.lease);
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const now = useNow(lease.kind === 'elsewhere', HOLDER_LINE_MS);
  const line = holderLine(lease, holder, now, t);
  return line && <ToneText said={line} style={[type.caption, style]} />;
}

interface ToneTextProps {
  readonly said: TonedText;
  readonly style: StyleProp<TextStyle>;
}

/** Words on the other device, in the colour of how they sound; plain ones in that of the text around them. */
export function ToneText({ said: { text, tone }, style }: ToneTextProps) {
  const toneColor = useToneColor();
  return <Text style={[style, tone !== 'plain' && { color: toneColor(tone) }]}>{text}</Text>;
}

export function useToneColor(): (tone: Tone) => string {
  const { colors, stateColors } = useTheme();
  return (tone) =>
    ({ ok: stateColors.delivered, warn: colors.brand700, bad: stateColors.failed, plain: colors.neutral600 })[tone];
}
