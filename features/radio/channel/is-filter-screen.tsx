/*
 * Edits the filter line stored on one channel, either through choices held in an IsFilterModel or
 * as free text. Filter keeps a draft for both ways and derives one candidate line from the mode on
 * show; the preview, the warnings and the APPLY button work from that candidate. Nothing is stored
 * until APPLY or the reset button is pressed, which patches the channel through its writer. An
 * empty stored line stands for the automatic filter, whose text is worked out from the callsign
 * and the identities for display.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { extraIdentityTexts } from '../../../config/identities';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { LatLon } from '../../../foundation/great-circle';
import { useT } from '../../../foundation/locale/i18n-provider';
import { defaultFilter } from '../../../links/aprs-is/aprs-is-filter';
import { type Channel, channelById, patchChannel } from '../../../links/channels/channel';
import {
  ascii,
  ChipChoice,
  EngineGate,
  GroupBody,
  makeStyles,
  NothingToSet,
  radius,
  routeParam,
  Segmented,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  Touchable,
  useFactRoom,
  useShared,
  useTextScale,
  useTheme,
} from '../../../ui';
import { PlaceField } from '../../location/place-field';
import { useFlash } from '../flash';
import { useChannelWriter } from './channel-editor';
import {
  buildFilter,
  DEFAULT_MODEL,
  filterWarnings,
  type IsFilterModel,
  parseFilter,
  pointOf,
  tidyFilter,
} from './is-filter-model';

const SAVED_MS = 2000;

/** What an APRS-IS server sends to this station, put together from choices or typed as the server reads it. */
export function IsFilterScreen() {
  const id = routeParam(useLocalSearchParams().id);
  const t = useT();
  const ready = useEngineValue((engine) => engine.ready);
  const error = useEngineValue((engine) => engine.error);
  // Without a channel of that id, the first APRS-IS channel in the list is taken; null, when there
  // is none, leads to the notice below.
  const channel = useEngineValue(
    ({ config: { channels } }) => channelById(channels, id) ?? channels.find(({ type }) => type === 'aprs-is') ?? null,
  );
  // Filter takes its drafts from the channel when it is mounted, so the key is needed to start
  // them afresh for another channel.
  return (
    <SettingsPage title={t('isFilter.title')}>
      <EngineGate ready={ready} error={error}>
        {channel ? <Filter key={channel.id} channel={channel} /> : <NothingToSet why={t('isFilter.noChannel')} />}
      </EngineGate>
    </SettingsPage>
  );
}

/**
 * Decides which of the two drafts counts; the other one is kept but has no say in what is
 * previewed or applied.
 */
type Mode = 'builder' | 'advanced';

function Filter({ channel }: { readonly channel: Channel }) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { callsign, identities } = useEngineValue(({ config }) => ({
    callsign: config.callsign,
    identities: extraIdentityTexts(config),
  }));
  // The function is given the whole list of channels, and patchChannel picks out the one to change
  // by its id.
  const { edit } = useChannelWriter(channel.id);
  // The flash alone does not bring up the "saved" label: the button also asks for !changed, so the
  // label goes as soon as the draft differs again.
  const [justSaved, flashSaved] = useFlash(SAVED_MS);

  // Tidied like the candidate, so that stray blanks or line breaks in the stored text don't count
  // as a change.
  const saved = tidyFilter(channel.isFilter);
  // An empty line must not go to parseFilter, which would read it as a model with own traffic and
  // range switched off. It means the automatic filter, and DEFAULT_MODEL is the builder's form of
  // that. Null means that the builder can't express the saved line.
  const parsed = saved === '' ? DEFAULT_MODEL : parseFilter(saved, callsign, identities);
  // What is being edited stays as it is while the stored filter changes elsewhere.
  const [mode, setMode] = useState<Mode>(parsed ? 'builder' : 'advanced');
  // For a saved "t/p" the screen opens in advanced mode, with the default choices waiting in the
  // builder.
  const [model, setModel] = useState(parsed ?? DEFAULT_MODEL);
  const [typed, setTyped] = useState(saved);

  // Worked out anew on each render and not kept in state, so it can't fall behind the drafts. For
  // N1CALL-9 without other identities, the default model gives "b/N1CALL* m/150".
  const candidate = mode === 'builder' ? buildFilter(model, callsign, identities) : tidyFilter(typed);
  // The comparison is with the stored line, not with the automatic one: while "" is stored, the
  // builder's "b/N1CALL* m/150" counts as a change and can be applied as a fixed filter.
  const changed = candidate !== saved;

  // Going to advanced mode replaces the typed text with the line just built, so a radius of 300
  // arrives there as "m/300". Going back parses nothing: the builder shows its model as it was
  // left.
  function show(next: Mode) {
    if (mode === 'builder' && next === 'advanced') setTyped(candidate);
    setMode(next);
  }

  // The write is not awaited. The flash starts at once, but the button reads "saved" only when the
  // stored line has caught up with the candidate.
  function save(isFilter: string) {
    detached(
      'isFilter.apply',
      edit((channels) => patchChannel(channels, channel.id, { isFilter })),
    );
    flashSaved();
  }

  // Both drafts are reset, whichever is on show; a model left alone would bring its old terms back
  // when the builder is next opened.
  function resetToAutomatic() {
    setModel(DEFAULT_MODEL);
    setTyped('');
    save('');
  }

  // The builder reports partial changes, merged into the current model by an updater function so
  // that the other fields survive. Reset is hidden only when nothing is stored and the candidate
  // is empty too. The note on reconnecting needs both an unapplied change and a channel that is
  // on.
  return (
    <>
      <View style={styles.modes}>
        <Segmented
          label={t('isFilter.title')}
          value={mode}
          options={[
            { value: 'builder', label: t('isFilter.mode.builder') },
            { value: 'advanced', label: t('isFilter.mode.advanced') },
          ]}
          onChange={show}
        />
      </View>
      <ScrollView
        automaticallyAdjustKeyboardInsets
        keyboardShouldPersistTaps="handled"
        style={shared.list}
        contentContainerStyle={shared.listContent}
      >
        {mode === 'builder' ? (
          <Builder
            model={model}
            callsign={callsign}
            replacesSaved={parsed === null}
            onChange={(change) => setModel((current) => ({ ...current, ...change }))}
          />
        ) : (
          <Advanced text={typed} onChange={setTyped} />
        )}
        <Preview filter={candidate} automatic={defaultFilter(callsign, null, identities)} />
        <View style={styles.buttons}>
          <Touchable
            role="button"
            disabled={!changed}
            onPress={() => save(candidate)}
            style={[styles.apply, !changed && styles.nothingToApply]}
          >
            <Text style={[styles.applyText, !changed && styles.nothingToApplyText]}>
              {t(justSaved && !changed ? 'isFilter.saved' : 'isFilter.apply')}
            </Text>
          </Touchable>
          {(saved !== '' || changed) && (
            <Touchable role="button" onPress={resetToAutomatic} style={shared.smallButton}>
              <Text style={shared.smallButtonText}>{t('isFilter.reset')}</Text>
            </Touchable>
          )}
        </View>
        {changed && channel.enabled && <Text style={styles.reconnects}>{t('isFilter.reconnects')}</Text>}
      </ScrollView>
    </>
  );
}

interface BuilderProps {
  readonly model: IsFilterModel;
  readonly callsign: string;
  /** The builder has nothing for the filter that is saved. */
  readonly replacesSaved: boolean;
  /**
   * Carries just the fields that changed; the receiver has to merge them.
   */
  readonly onChange: (change: Partial<IsFilterModel>) => void;
}

/**
 * Keeps no state for the choices themselves: they live in the model of Filter, which is why they
 * outlast a visit to advanced mode, where this component is unmounted.
 */
function Builder({ model, callsign, replacesSaved, onChange }: BuilderProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const call = callsign.split('-', 1)[0] || t('isFilter.yourCallsign');
  const { rangeMode } = model;
  // The radius serves both "me" and "point", so changing between them keeps it. Choosing a range
  // mode touches no other field: a point's coordinates stay in the model while hidden and are
  // there again on return.
  return (
    <>
      {replacesSaved && (
        <View role="status" style={styles.note}>
          <Text style={type.secondary}>{t('isFilter.unparsed')}</Text>
        </View>
      )}
      <SettingsGroup>
        <ToggleRow
          title={t('isFilter.ownTraffic')}
          detail={t('isFilter.ownTraffic.detail', { callsign: call })}
          value={model.ownTraffic}
          onChange={(ownTraffic) => onChange({ ownTraffic })}
        />
      </SettingsGroup>
      <SettingsGroup title={t('isFilter.nearby')}>
        <GroupBody>
          <ChipChoice
            label={t('isFilter.nearby')}
            value={rangeMode}
            options={[
              { value: 'me', label: t('isFilter.range.me') },
              { value: 'point', label: t('isFilter.range.point') },
              { value: 'none', label: t('isFilter.range.none') },
            ]}
            onChange={(chosen) => onChange({ rangeMode: chosen })}
          />
          {rangeMode === 'me' && <Text style={type.caption}>{t('isFilter.range.meNote')}</Text>}
          {rangeMode === 'point' && <Point model={model} onChange={onChange} />}
          {rangeMode !== 'none' && <Radius km={model.rangeKm} onChange={(rangeKm) => onChange({ rangeKm })} />}
        </GroupBody>
      </SettingsGroup>
      <SettingsGroup title={t('isFilter.watch')} detail={t('isFilter.watch.note')}>
        <GroupBody>
          <TextInput
            aria-label={t('isFilter.watch')}
            value={model.watch}
            placeholder={t('isFilter.watch.placeholder')}
            autoCapitalize="characters"
            autoCorrect={false}
            style={shared.input}
            onChangeText={(watch) => onChange({ watch })}
          />
        </GroupBody>
      </SettingsGroup>
      <SettingsGroup title={t('isFilter.prefixes')} detail={t('isFilter.prefixes.note')}>
        <GroupBody>
          <TextInput
            aria-label={t('isFilter.prefixes')}
            value={model.prefixes}
            placeholder={t('isFilter.prefixes.placeholder')}
            autoCapitalize="characters"
            autoCorrect={false}
            style={shared.input}
            onChangeText={(prefixes) => onChange({ prefixes })}
          />
        </GroupBody>
      </SettingsGroup>
    </>
  );
}

/** The filter follows every letter; the field writes the place its own way only once it is left. */
function Point({ model, onChange }: Pick<BuilderProps, 'model' | 'onChange'>) {
  const t = useT();
  // Read from the model just once, at mounting; "48.5000" and "11.2500" give 48.5 and 11.25. It
  // must not follow onTyped, or the field would be handed a new place in the middle of typing.
  const [place, setPlace] = useState(() => pointOf(model));

  // No place empties both texts, which makes pointOf return null and buildFilter leave the range
  // out. The ?? matters at the equator and the prime meridian: 0 becomes "0", where || would turn
  // it into a missing coordinate.
  function use(found: LatLon | null) {
    onChange({ pointLat: String(found?.latitude ?? ''), pointLon: String(found?.longitude ?? '') });
  }

  return (
    <PlaceField
      label={t('isFilter.range.point')}
      place={place}
      onTyped={use}
      onPlace={(found) => {
        setPlace(found);
        use(found);
      }}
    />
  );
}

/**
 * A radius in this list is shown by its chip, and any other by the text field.
 */
const RADII_KM = [50, 150, 300, 500];

/**
 * Two controls for one number: the radius in force is km, owned by the model, while the text field
 * has a draft that lasts only as long as it is being edited.
 */
function Radius({ km, onChange }: { readonly km: number; readonly onChange: (km: number) => void }) {
  const shared = useShared();
  const scale = useTextScale();
  const t = useT();
  // The digits of 1500 pass through 150, which has a chip, and an emptied field is on its way to another number.
  const [typed, setTyped] = useState<string | null>(null);

  // The draft takes any text, the model only a number above zero. Typing 1, 15, 150, 1500 and then
  // emptying the field leaves 1500 in force, because parseInt gives NaN for empty text and NaN > 0
  // is false. Anything after the leading digits is ignored, so the radius stays whole, as the m/
  // and r/ terms need it to be read back.
  function type(text: string) {
    setTyped(text);
    const wanted = Number.parseInt(text, 10);
    if (wanted > 0) onChange(wanted);
  }

  // With no draft, 1500 shows as "1500" and 150 as an empty field beside its chip. Leaving the
  // field drops the draft, so one that was emptied shows the radius still in force.
  return (
    <View style={shared.chipRow}>
      <ChipChoice
        label={t('isFilter.nearby')}
        value={km}
        options={RADII_KM.map((value) => ({ value, label: t('isFilter.km', { km: value }) }))}
        onChange={(chosen) => {
          // A draft left standing would go on showing the old number beside the newly chosen chip.
          setTyped(null);
          onChange(chosen);
        }}
      />
      <TextInput
        aria-label={t('isFilter.customKm')}
        placeholder={t('isFilter.customKm')}
        value={typed ?? (RADII_KM.includes(km) ? '' : String(km))}
        inputMode="numeric"
        style={[shared.input, { width: 96 * scale, height: 32 * scale }]}
        onChangeText={type}
        onBlur={() => setTyped(null)}
      />
    </View>
  );
}

/**
 * Pairs of a term's syntax and the key of its explanation. The syntax also serves as the React key
 * of its row, so it must not occur twice. The list goes beyond the builder: parseFilter returns
 * null for t/, e/ and terms with a minus.
 */
const REFERENCE = [
  ['b/CALL1/CALL2', 'isFilter.ref.b'],
  ['m/km', 'isFilter.ref.m'],
  ['r/lat/lon/km', 'isFilter.ref.r'],
  ['p/PFX1/PFX2', 'isFilter.ref.p'],
  ['t/poimqstuw', 'isFilter.ref.t'],
  ['e/CALL', 'isFilter.ref.e'],
  ['-b/CALL', 'isFilter.ref.minus'],
] as const;

/**
 * Shows the text exactly as typed. Tidying is left to the candidate in Filter, since doing it here
 * would swallow a blank or a line break the moment it was typed.
 */
function Advanced({ text, onChange }: { readonly text: string; readonly onChange: (text: string) => void }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const room = useFactRoom(110);
  // The props written after the ascii spread win over any of the same name in it, so their order
  // matters.
  return (
    <>
      <SettingsGroup>
        <GroupBody>
          <Text style={type.caption}>{t('isFilter.advanced.note')}</Text>
          <TextInput
            multiline
            aria-label={t('isFilter.preview')}
            value={text}
            placeholder={t('isFilter.advanced.placeholder')}
            {...ascii}
            autoCapitalize="none"
            autoCorrect={false}
            spellCheck={false}
            style={[shared.input, styles.advanced]}
            onChangeText={onChange}
          />
        </GroupBody>
      </SettingsGroup>
      <SettingsGroup title={t('isFilter.reference')}>
        <GroupBody>
          {REFERENCE.map(([syntax, meaning]) => (
            <View key={syntax} style={styles.term}>
              <Text style={[type.packet, room.label]}>{syntax}</Text>
              <Text style={[type.caption, styles.meaning, room.value]}>{t(meaning)}</Text>
            </View>
          ))}
        </GroupBody>
      </SettingsGroup>
    </>
  );
}

/** The line that the server would get, and what to know before it does. */
function Preview({ filter, automatic }: { readonly filter: string; readonly automatic: string }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // An empty filter shows the automatic line in its place, but the warnings are still asked about
  // the empty text and answer with a single note. A "danger" gets the look of an error, though it
  // does not keep the filter from being applied.
  return (
    <>
      <SettingsGroup title={t('isFilter.preview')}>
        <GroupBody>
          <Text selectable style={styles.filter}>
            {filter || automatic}
          </Text>
          {filter === '' && <Text style={type.caption}>{t('isFilter.preview.automatic')}</Text>}
        </GroupBody>
      </SettingsGroup>
      {filterWarnings(filter).map(({ severity, message }) => (
        <View key={message} style={severity === 'danger' ? shared.errorBlock : styles.note}>
          <Text style={severity === 'danger' ? shared.errorText : type.secondary}>{message}</Text>
        </View>
      ))}
    </>
  );
}

/**
 * The two nothingToApply styles are laid over apply and applyText, and the later entry in a style
 * array wins, so they need to hold only the colours that differ.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  modes: {
    flexDirection: 'row',
    width: '100%',
    maxWidth: 720,
    alignSelf: 'center',
    paddingHorizontal: 14,
    paddingBottom: 10,
  },
  note: {
    marginHorizontal: 14,
    marginBottom: 6,
    padding: 12,
    borderRadius: radius.control,
    backgroundColor: colors.brand100,
  },
  advanced: { height: 96, paddingVertical: 10, textAlignVertical: 'top' },
  term: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12 },
  meaning: { flex: 1 },
  filter: { ...type.packet, fontSize: 13, lineHeight: 19 },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 10, marginHorizontal: 14, marginTop: 8 },
  apply: {
    minHeight: 36,
    minWidth: 96,
    paddingHorizontal: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.control,
    backgroundColor: colors.brand500,
  },
  applyText: { ...type.buttonSmall, color: colors.onBrand },
  nothingToApply: { backgroundColor: colors.surfaceSunken },
  nothingToApplyText: { color: colors.neutral700 },
  reconnects: { ...type.caption, marginHorizontal: 16, marginTop: 8 },
}));
