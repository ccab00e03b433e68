/*
 * Draws a page with the station's machine, the time since which it runs, and what its database
 * answers. The first two come from the snapshot of the `facts` service and follow its changes. The
 * start time also tells one run of the station from the next: a new one makes the page ask the
 * database again and puts the former answer out of use.
 */
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import type { StationFactsService } from '../engine/station-facts';
import { useStation } from '../engine/use-station';
import { dateTimeFull } from '../foundation/format-time';
import { useT } from '../foundation/i18n-provider';
import { useSnapshot } from '../seam/use-snapshot';
import { Group } from '../ui/containers';
import { makeStyles } from '../ui/theme';

/** Shows that the station and its database answer, and since when it runs. */
export function FirstScreen() {
  const styles = useStyles();
  const t = useT();
  const { facts } = useStation();
  const { machine, since } = useSnapshot(facts.state);
  const database = useDatabaseAnswer(facts, since);
  return (
    <ScrollView contentContainerStyle={styles.screen}>
      <View style={styles.column}>
        <Text role="heading" style={styles.title}>
          Quilvane
        </Text>
        <Text style={styles.machine}>{machine ? t('thisStation.runsOn', { machine }) : t('thisStation.runsHere')}</Text>
        <Group>
          <Fact name={t('thisStation.runningSince')} value={dateTimeFull(since)} />
          <Fact name={t('thisStation.database')} value={database} />
        </Group>
      </View>
    </ScrollView>
  );
}

function Fact({ name, value }: { readonly name: string; readonly value: string }) {
  const styles = useStyles();
  return (
    <View style={styles.fact}>
      <Text style={styles.name}>{name}</Text>
      <Text style={styles.value}>{value}</Text>
    </View>
  );
}

/** Asks again whenever the station was started again. */
function useDatabaseAnswer(facts: StationFactsService, since: number): string {
  const t = useT();
  // The text is kept together with the start time it was asked under, so that drawing can tell
  // whether it still applies.
  const [answer, setAnswer] = useState<{ readonly since: number; readonly text: string } | null>(null);
  useEffect(() => {
    let wanted = true;
    // Cleaning up the effect sets `wanted` to false, so an answer that comes after a restart or
    // after the page has gone is dropped. Otherwise a slow old answer could replace a newer one.
    const show = (text: string) => wanted && setAnswer({ since, text });
    facts.databaseVersion().then(
      (version) => show(t('thisStation.database.answers', { version })),
      (error: Error) => show(error.message),
    );
    return () => {
      wanted = false;
    };
  }, [facts, since, t]);
  // If the kept answer belongs to a start at 1000 and the station now runs since 2000, the two
  // differ and the page says at once that it is asking. No effect has to clear the old text first.
  return answer?.since === since ? answer.text : t('thisStation.database.asking');
}

/**
 * `flexGrow` stretches short content to the full height, where it can be centred, and still lets
 * longer content scroll.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  screen: { flexGrow: 1, justifyContent: 'center', padding: 24 },
  column: { width: '100%', maxWidth: 420, alignSelf: 'center' },
  title: { ...type.hero, fontSize: 40, lineHeight: 44, letterSpacing: -1 },
  machine: { ...type.body, color: colors.neutral700, marginTop: 4, marginBottom: 24 },
  fact: { flexDirection: 'row', justifyContent: 'space-between', gap: 16, paddingVertical: 14 },
  name: { ...type.body, color: colors.neutral700 },
  value: { ...type.bodyStrong, flexShrink: 1, textAlign: 'right' },
}));
