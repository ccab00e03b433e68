/*
 * Builds the search for nearby repeaters: chips to pick from, a button that sends the command, and
 * what came back. BotScreen is handed Repeaters as a component type and supplies its manifest and
 * messages. The picked values live in one state object, which feeds the preview and the send
 * alike. Results are not kept in state: they are derived from the messages, so an answer shows up
 * once the messages hold it.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ChipField, ProblemText, SectionHeading, useShared, useTheme } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { CommandButton } from '../command-button';
import { findCommand } from '../command-text';
import { lastSent } from '../sent-commands';
import { ServiceLinks } from '../service-intro';
import { useServiceCommands } from '../use-service-commands';
import { type BotProps, BotScreen } from './bot-screen';
import { BotSearches } from './bot-searches';
import { deriveRepeaterSearches, describeSearch, searchAsText } from './repeater-searches';
import { RepeaterTable } from './repeater-table';

/**
 * The id used to look up the fields, to write the preview and to send. All three have to use the
 * same one, or the preview would show another command than the one that goes out.
 */
const SEARCH = 'nearest';
/**
 * Strings, since they go into the command as they are. The starting count, '3', has to be among
 * them to be a choice that the chips offer.
 */
const COUNTS = ['1', '3', '5', '10'];

/** Finds repeaters near the station, through the REPEAT bot. */
export function RepeatScreen() {
  const t = useT();
  return (
    <BotScreen
      service="repeat"
      title="REPEAT"
      subtitle={t('repeat.headerSub')}
      missing={t('repeat.missingManifest')}
      content={Repeaters}
    />
  );
}

/**
 * Every change of a chip copies the whole values object, so the picks in the other two fields
 * survive it.
 */
function Repeaters({ manifest, messages }: BotProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // The keys are the names of the command's fields, and an empty string stands for "any". Count
  // has no such choice.
  const [values, setValues] = useState({ count: '3', band: '', filter: '' });
  // Pairs the messages again only when the list itself is another one, not each time a chip is
  // pressed.
  const searches = useMemo(() => deriveRepeaterSearches(messages), [messages]);
  const commands = useServiceCommands(manifest, {
    refused: t('repeat.errorCouldNotSend'),
    notSent: t('repeat.searchFailed'),
  });
  // A manifest without this command gives no fields. The band and filter chips then offer "any"
  // alone.
  const fields = findCommand(manifest, SEARCH)?.fields ?? [];
  // A plain function called while rendering, not a component, so it reads and writes the values of
  // this render. The name serves both as key in values and as the field to look for in the
  // manifest.
  const choice = (name: 'band' | 'filter', label: string) => {
    const field = fields.find((one) => one.name === name);
    return (
      <View style={styles.choice}>
        <ChipField
          label={label}
          value={values[name]}
          options={[{ value: '', label: t('repeat.any') }, ...(field?.options ?? [])]}
          onChange={(value) => setValues({ ...values, [name]: value })}
        />
        {field?.help ? <Text style={type.caption}>{field.help}</Text> : null}
      </View>
    );
  };
  // In an earlier search's row, the detail joins the callsigns, with a dash for a repeater that
  // has none: "N0CALL · —". Without repeaters the join is empty, so the first note takes its
  // place, and without notes the text for no reply.
  return (
    <>
      <SectionHeading label={t('repeat.findHeading')} />
      <View style={shared.block}>
        <ChipField
          label={t('repeat.howMany')}
          value={values.count}
          options={COUNTS.map((count) => ({ value: count, label: count }))}
          onChange={(count) => setValues({ ...values, count })}
        />
        {choice('band', t('repeat.bandLabel'))}
        {choice('filter', t('repeat.capabilityLabel'))}
        <CommandButton
          tone="main"
          label={t('repeat.find')}
          sending={commands.sending !== null}
          onPress={() => commands.send(SEARCH, values)}
        />
        <CommandPreview addressee={manifest.callsign} text={commands.textOf(SEARCH, values)} />
        <SendStatus message={lastSent(messages, 'n')} label={t('repeat.sendStatusLabel')} />
        <ProblemText text={commands.problem} />
      </View>
      <BotSearches
        searches={searches}
        heading={t('repeat.resultsHeading')}
        earlierHeading={t('repeat.earlierHeading')}
        beaconHint={t('repeat.needsBeacon')}
        notesLabel={t('repeat.alsoSaid')}
        describe={describeSearch}
        asText={searchAsText}
        row={({ repeaters, notes, ...request }) => ({
          title: describeSearch(request),
          detail: repeaters.map(({ callsign }) => callsign ?? '—').join(' · ') || (notes[0] ?? t('bot.noReply')),
        })}
        found={({ repeaters }) =>
          repeaters.length === 0
            ? null
            : { shown: <RepeaterTable repeaters={repeaters} />, received: repeaters.map(({ raw }) => raw) }
        }
      />
      <ServiceLinks manifest={manifest} />
    </>
  );
}

const styles = { choice: { gap: 6 } } as const;
