/*
 * Shows which queries other stations have sent to this one and how each was dealt with, below two
 * switches that decide what gets answered. The switches read the config and save to it at once.
 * The list is read from the engine, and each of its rows leads to the page of the station that
 * asked.
 */
import { useRouter } from 'expo-router';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { type QueryRecord, queryOutcomeLabel } from '../../../messaging/station-queries';
import {
  GroupBody,
  LearnMore,
  makeStyles,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  Touchable,
  useNow,
  useShared,
  useTheme,
} from '../../../ui';
import { useSaveSetting } from '../../settings/save-setting';

/** What other stations have asked this one, and whether it answers them. */
export function StationQueriesScreen() {
  const shared = useShared();
  const t = useT();
  return (
    <SettingsPage title={t('settings.stationQueries')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Answers />
        <Received />
        <LearnMore slug="messaging" placement="settings-position-queries" />
      </ScrollView>
    </SettingsPage>
  );
}

function Answers() {
  const t = useT();
  const save = useSaveSetting();
  // Without a callsign both switches are disabled. They still show the values from the config,
  // which aren't changed by this. A callsign of nothing but spaces counts as none.
  const nameless = useEngineValue(({ config }) => config.callsign.trim() === '');
  const position = useEngineValue(({ config }) => config.answerPositionQueries);
  const others = useEngineValue(({ config }) => config.answerOtherQueries);
  return (
    <SettingsGroup>
      <ToggleRow
        title={t('queries.answer')}
        detail={t(position ? 'queries.answer.on' : 'queries.answer.off')}
        value={position}
        disabled={nameless}
        onChange={(on) => save('answerPositionQueries', on)}
      />
      <ToggleRow
        title={t('queries.others')}
        detail={t(others ? 'queries.others.on' : 'queries.others.off')}
        info={{ placement: 'settings.queries.others', docs: 'messaging', text: t('queries.others.help') }}
        value={others}
        disabled={nameless}
        onChange={(on) => save('answerOtherQueries', on)}
      />
    </SettingsGroup>
  );
}

function Received() {
  const { type } = useTheme();
  const t = useT();
  const queries = useEngineValue((engine) => engine.stationQueries);
  // The time that the ages in the rows are measured against. An empty list has no ages to keep
  // current, so the flag is false then.
  const now = useNow(queries.length > 0);
  // A station can ask the same thing again, so the key of a row includes the time besides the
  // sender and the query.
  return (
    <SettingsGroup title={t('queries.received')} detail={t('queries.received.help')}>
      {queries.length === 0 ? (
        <GroupBody>
          <Text style={type.secondary}>{t('queries.received.none')}</Text>
        </GroupBody>
      ) : (
        queries.map((record) => (
          <QueryRow key={`${record.from} ${record.query} ${record.at}`} record={record} now={now} />
        ))
      )}
    </SettingsGroup>
  );
}

interface QueryRowProps {
  readonly record: QueryRecord;
  readonly now: number;
}

function QueryRow({ record, now }: QueryRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const { from, query, at, outcome } = record;
  // The callsign is encoded because it becomes one segment of the path, where a character such as
  // a slash would otherwise split it.
  return (
    <Touchable
      role="link"
      aria-label={t('common.openStationPage', { callsign: from })}
      scaleTo={1}
      onPress={() => router.push(`/station/${encodeURIComponent(from)}`)}
      wash
      style={shared.groupRow}
    >
      <View style={shared.rowText}>
        <Text numberOfLines={1} style={type.bodyStrong}>
          {from}
        </Text>
        <Text style={type.caption}>{`${query} · ${relativeAgePhrase(at, now)}`}</Text>
      </View>
      <Text
        numberOfLines={2}
        style={[styles.outcome, outcome === 'answered' && styles.answered, outcome === 'failed' && styles.failed]}
      >
        {queryOutcomeLabel(record)}
      </Text>
    </Touchable>
  );
}

/**
 * Only 'answered' and 'failed' get a colour of their own; other outcomes keep that of the caption.
 * The colours stand after the base style in the row, or they wouldn't override it. The limit of
 * 55% keeps a long outcome from crowding out the callsign, and the text may wrap to two lines.
 */
const useStyles = makeStyles(({ stateColors, type }) => ({
  outcome: { ...type.caption, maxWidth: '55%', textAlign: 'right' },
  answered: { color: stateColors.delivered },
  failed: { color: stateColors.failed },
}));
