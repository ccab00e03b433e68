/*
 * Asks a gateway who is on the air and shows the list that latestListFor picks for the programme.
 * The caller holds the question, and the chips hand back a changed copy of it. questionValues
 * turns it into the values of the command, and the same values go to the preview and to onList, so
 * both start from one reading of the question.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ChipChoice, ProblemText, useShared, useTheme } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { CommandButton } from '../../services/command-button';
import { findCommand } from '../../services/command-text';
import type { ServiceManifest } from '../../services/manifest';
import { commandText } from '../../services/use-service-commands';
import { SpotListCard } from './spot-list-card';
import { latestListFor } from './spots';
import { type SpotProgramId, serviceFor } from './spotting';
import type { AirQuestion, SpotNews, SpotSending } from './use-spots';

const MODES = ['SSB', 'CW', 'FT8', 'FM'];
/**
 * Strings, because they go into the text of a command as they are.
 */
const COUNTS = ['3', '5'].map((value) => ({ value, label: value }));

interface SpotListViewProps {
  /**
   * The preview appears only if this has a `spots` command to make the text from.
   */
  readonly manifest: ServiceManifest;
  readonly news: SpotNews;
  readonly program: SpotProgramId;
  readonly question: AirQuestion;
  readonly onChange: (question: AirQuestion) => void;
  readonly sending: SpotSending;
  /** Where the programme is chosen. */
  readonly programs: ReactNode;
}

/** Who else is on the air for a programme. */
export function SpotListView(props: SpotListViewProps) {
  const { manifest, news, program, question, onChange, sending, programs } = props;
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Decides whether the mode can be chosen and whose conversation goes to the card.
  const service = serviceFor(program);
  // Its id is the key of the card, so a newer list starts with a fresh card, without the copied
  // frequency of the one before.
  const list = latestListFor(news.lists, program);
  const values = questionValues(program, question);
  return (
    <>
      <View style={shared.block}>
        {programs}
        {service === 'apspot' && (
          <ChipChoice
            label={t('spots.mode')}
            value={question.mode}
            options={[
              { value: '', label: t('spots.onAirAll') },
              ...MODES.map((mode) => ({ value: mode, label: mode })),
            ]}
            onChange={(mode) => onChange({ ...question, mode })}
          />
        )}
        <ChipChoice
          label={t('repeat.howMany')}
          value={question.count}
          options={COUNTS}
          onChange={(count) => onChange({ ...question, count })}
        />
        <Text style={type.caption}>{t('spots.onAirCost')}</Text>
        <CommandButton
          tone="main"
          label={t('spots.onAirAsk')}
          sending={sending.busy === 'list'}
          disabled={sending.busy !== null}
          onPress={() => sending.onList(manifest, values)}
        />
        {findCommand(manifest, 'spots') && (
          <CommandPreview addressee={manifest.callsign} text={commandText(manifest, 'spots', values)} />
        )}
        <ProblemText text={sending.listProblem} />
      </View>
      {list && <SpotListCard key={list.id} list={list} messages={news.messages[service]} now={news.now} />}
    </>
  );
}

/** APSPOT lists three when it isn't told how many. */
function questionValues(program: SpotProgramId, { mode, count }: AirQuestion): Readonly<Record<string, string>> {
  // This gateway's question has no mode. One chosen earlier stays in the question but is left out
  // here, as its chips are hidden.
  if (serviceFor(program) === 'aprs2sota') return { count };
  // WWFF with CW and 5 gives activity WWFF, mode CW and count 5. With 3 the count is left blank,
  // which keeps the command shorter for the same answer.
  return { activity: program, mode, count: count === '3' ? '' : count };
}
