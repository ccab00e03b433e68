import { Fragment, type ReactNode, useMemo } from 'react';
import { type GestureResponderEvent, type StyleProp, Text, type TextStyle } from 'react-native';
import { TURNS_TEXT } from '../../foundation/plain-file-name';
import { trackEvent } from '../../foundation/reports/analytics';
import { makeStyles, openExternal } from '../../ui';
import { splitMessageLinks } from './message-links';

interface LinkedTextProps {
  readonly text: string;
  /** Where the text stands, for usage statistics. */
  readonly source: 'thread' | 'message' | 'net' | 'service';
  readonly style?: StyleProp<TextStyle>;
  readonly linkStyle?: StyleProp<TextStyle>;
  /** In the same run of text, before and after it. */
  readonly leading?: ReactNode;
  readonly trailing?: ReactNode;
  /** What holding the text around a link does: a link takes the touch for itself. */
  readonly onLongPress?: () => void;
  readonly selectable?: boolean;
}

/** The text of a message, with its web addresses to press. */
export function LinkedText(props: LinkedTextProps) {
  const { text, source, style, linkStyle, leading, trailing, onLongPress, selectable } = props;
  const styles = useStyles();
  // A mark that turns the reading direction would also turn the time behind the text, or the address that a link shows.
  const pieces = useMemo(() => splitMessageLinks(text.replace(TURNS_TEXT, '')), [text]);

  function open(event: GestureResponderEvent, url: string) {
    // On a page the link is a real one, and would open a second time.
    event.preventDefault?.();
    trackEvent('message', 'openLink', source);
    void openExternal(url);
  }

  return (
    <Text style={[styles.text, style]} selectable={selectable}>
      {leading}
      {pieces.map((piece, index) => {
        // biome-ignore lint/suspicious/noArrayIndexKey: a text is cut anew as a whole
        if (piece.kind === 'text') return <Fragment key={index}>{piece.text}</Fragment>;
        return (
          <Text
            // biome-ignore lint/suspicious/noArrayIndexKey: a text is cut anew as a whole
            key={index}
            role="link"
            {...{ href: piece.url }}
            style={[styles.link, linkStyle]}
            onPress={(event) => open(event, piece.url)}
            onLongPress={onLongPress}
          >
            {piece.text}
          </Text>
        );
      })}
      {trailing}
    </Text>
  );
}

/** A long web address would make a bubble wider than the window. */
const BREAKS_ANYWHERE = { overflowWrap: 'anywhere' } as object;

const useStyles = makeStyles(({ colors }) => ({
  text: BREAKS_ANYWHERE,
  link: { ...BREAKS_ANYWHERE, color: colors.brand700, textDecorationLine: 'underline' },
}));
