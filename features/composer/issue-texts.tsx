/*
 * Draws the issues of a composed packet as a list of texts in a live region, so that changes are
 * read out while the packet is being written.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { makeStyles } from '../../ui';
import { type ComposeIssue, isBlocking, issueText } from './compose-packet';

/** What keeps a packet from being sent, then what is only worth knowing. */
export function IssueTexts({ issues }: { readonly issues: readonly ComposeIssue[] }) {
  const styles = useStyles();
  const t = useT();
  const blocking = issues.filter(isBlocking);
  // Filtering twice keeps the given order within both groups.
  const hints = issues.filter((issue) => !isBlocking(issue));
  return (
    <View aria-live="polite">
      {[...blocking, ...hints].map((issue) => {
        const text = issueText(issue, t);
        return (
          <Text key={text} style={[styles.issue, isBlocking(issue) && styles.blocking]}>
            {text}
          </Text>
        );
      })}
    </View>
  );
}

/**
 * The blocking style comes second in the style list, so its colour replaces that of a hint.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  issue: { ...type.caption, marginTop: 6, color: colors.brand700 },
  blocking: { color: stateColors.failed },
}));
