import { type StyleProp, Text, type TextStyle } from 'react-native';
import { bringIntoSight } from '../../native/into-sight';
import { useShared } from '../settings/shared';

export interface ProblemTextProps {
  readonly text: string | null;
  readonly style?: StyleProp<TextStyle>;
}

/** Why nothing came of what was just pressed. Many buttons stand so low that it comes up below the window. */
export function ProblemText({ text, style }: ProblemTextProps) {
  const shared = useShared();
  if (text === null) return null;
  return (
    <Text key={text} ref={bringIntoSight} role="alert" style={[shared.errorText, style]}>
      {text}
    </Text>
  );
}
