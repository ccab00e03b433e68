/*
 * Shows a bar with the number of operators heard, which unfolds into a scrolling list of callsigns
 * with the age of their last post. The list comes ready from the room; only whether it is open is
 * kept here.
 */
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { Callsign, IconChevron, makeStyles, Touchable, useTheme } from '../../../ui';
import type { HeardOperator } from './room-facts';

/** Who was heard in the room since the station came. */
export function RosterBar({ heard, now }: { readonly heard: readonly HeardOperator[]; readonly now: number }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Closed at first. The choice outlasts an empty list, since the component stays mounted while it
  // renders nothing.
  const [open, setOpen] = useState(false);
  // This return has to stay below the hooks, which must run in the same order at each render. In
  // the rows further down, an operator with 3 posts gets the count, a dot and the age, one with a
  // single post just the age.
  if (heard.length === 0) return null;
  return (
    <View style={styles.bar}>
      <Touchable role="button" aria-expanded={open} wash scaleTo={1} onPress={() => setOpen(!open)} style={styles.head}>
        <Text style={type.bodyStrong}>{t('net.roster', { count: heard.length })}</Text>
        <View style={{ transform: [{ rotate: open ? '90deg' : '0deg' }] }}>
          <IconChevron />
        </View>
      </Touchable>
      {open && (
        <ScrollView style={styles.list}>
          {heard.map(({ callsign, last, posts }) => (
            <View key={callsign} style={styles.row}>
              <Callsign value={callsign} link />
              <Text style={type.caption}>
                {(posts > 1 ? `${t('net.roster.posts', { count: posts })} · ` : '') + relativeAgePhrase(last, now)}
              </Text>
            </View>
          ))}
        </ScrollView>
      )}
    </View>
  );
}

/**
 * A scroll view would otherwise grow into the free height. With flexGrow at 0 it is as high as its
 * rows, up to 168, and scrolls beyond that, which leaves the rest to the feed.
 */
const useStyles = makeStyles(({ colors }) => ({
  bar: { borderTopWidth: 1, borderTopColor: colors.dividerSoft },
  head: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: 36, paddingHorizontal: 18 },
  list: { maxHeight: 168, flexGrow: 0 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 10,
    paddingHorizontal: 18,
    paddingVertical: 6,
  },
}));
