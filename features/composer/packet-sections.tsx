/*
 * Lays out the editable parts of a packet: its addresses, its payload and the channels it goes out
 * on. The sections keep no copy of what is typed: they show the edit they are given and report
 * partial changes through change, so the page stays the single owner of the state. The payload
 * section switches between free text and typed fields, and converts the form when the type
 * changes. Issues and byte counts come ready from the checks.
 */
import { Text, TextInput, View } from 'react-native';
import { APP_TOCALL } from '../../config/app-tocall';
import { useEngineValue } from '../../engine/use-engine';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import { beaconLinkChoices } from '../../links/channels/channel';
import {
  capitals,
  FieldHeading,
  GoneChannels,
  GroupBody,
  makeStyles,
  SettingsGroup,
  StackedChips,
  StackedChoice,
  useShared,
  useTheme,
} from '../../ui';
import { MAX_PAYLOAD_BYTES } from './compose-packet';
import { IssueTexts } from './issue-texts';
import { withType } from './packet-edit';
import { PAYLOAD_TYPES, type PayloadForm, TYPE_CHIP } from './payload-form';
import { PayloadFormFields } from './payload-form-fields';
import type { PacketChecks, PacketPage } from './use-packet-edit';

/**
 * Both sections with a docs link point to this same page.
 */
const DOCS = 'packet-composer';

interface SectionProps extends Pick<PacketPage, 'edit' | 'change'> {
  readonly checks: PacketChecks;
}

/** Who sends the packet, and the way that it is to take. */
export function AddressSection({ edit, change, checks }: SectionProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const callsign = useEngineValue(({ config }) => config.callsign);
  // The part before the first dash: "N0CALL-9" gives "N0CALL", and a callsign without a dash stays
  // whole. It only fills in the help text.
  const base = callsign.split('-', 1)[0] ?? '';
  // Only the two issues about the source belong under this field. Other codes are left out here,
  // so that they don't appear beside an input that can't solve them.
  const aboutSource = checks.issues.filter(({ code }) => code === 'source-invalid' || code === 'source-not-yours');
  // A null source shows the station's callsign, while an empty string stays empty. The ?? keeps
  // these apart: with || the callsign would jump back as soon as the field was cleared. The
  // destination is plain text in an input's style, since it is a constant of the app. The path
  // stays one string as typed and is split only when the packet is built, so a half-written
  // "WIDE1-1," isn't altered under the cursor.
  return (
    <SettingsGroup
      title={t('composer.section.packet')}
      info={{ text: t('composer.section.packet.info'), placement: 'composer.packet', docs: DOCS }}
    >
      <GroupBody>
        <View style={styles.fields}>
          <View>
            <FieldHeading
              label={t('composer.field.from')}
              info={{ text: t('composer.field.from.info', { base }), placement: 'composer.from' }}
            />
            <TextInput
              aria-label={t('composer.field.from')}
              value={edit.from ?? callsign}
              placeholder={callsign}
              placeholderTextColor={colors.neutral600}
              autoCorrect={false}
              style={shared.input}
              {...capitals((from) => change({ from }))}
            />
            <IssueTexts issues={aboutSource} />
          </View>
          <View>
            <FieldHeading
              label={t('composer.field.to')}
              info={{ text: t('composer.field.to.info', { tocall: APP_TOCALL }), placement: 'composer.to' }}
            />
            <View style={[shared.input, styles.fixed]}>
              <Text selectable style={styles.tocall}>
                {APP_TOCALL}
              </Text>
            </View>
          </View>
          <View>
            <FieldHeading
              label={t('composer.field.path')}
              info={{ text: t('composer.field.path.info'), placement: 'composer.path' }}
            />
            <TextInput
              aria-label={t('composer.field.path')}
              value={edit.path}
              placeholder="WIDE1-1,WIDE2-1"
              placeholderTextColor={colors.neutral600}
              autoCorrect={false}
              style={shared.input}
              {...capitals((path) => change({ path }))}
            />
          </View>
        </View>
      </GroupBody>
    </SettingsGroup>
  );
}

/** What the packet says: as the fields of its type, or as text. */
export function PayloadSection({
  edit,
  change,
  checks,
  ownPosition,
}: SectionProps & { readonly ownPosition: LatLon | null }) {
  const styles = useStyles();
  const t = useT();
  const callsign = useEngineValue(({ config }) => config.callsign);
  const { form } = edit;
  // The byte count covers the built payload, whichever type it has. A payload of exactly
  // MAX_PAYLOAD_BYTES is still within the limit; the warning colour starts one byte above it.
  const { payloadBytes, problems } = checks;
  // Spreads the fields over the whole form, since change receives the form as one value. Fields of
  // other types survive this way: a comment typed for a position is still there for an object. Two
  // calls in one handler would both start from the same old form, and the second would undo the
  // first, so fields that belong together must come in one call.
  const changeForm = (fields: Partial<PayloadForm>) => change({ form: { ...form, ...fields } });
  return (
    <SettingsGroup
      title={t('composer.section.payload')}
      info={{ text: t('composer.section.payload.info'), placement: 'composer.payloadType', docs: DOCS }}
    >
      <GroupBody>
        <StackedChoice
          title={t('composer.field.type')}
          value={form.type}
          options={PAYLOAD_TYPES.map((type) => ({ value: type, label: t(TYPE_CHIP[type]) }))}
          onChange={(type) => {
            // Picking the type already chosen reports no change. For another one, withType carries
            // the content over: going to custom writes the built payload as text, and leaving
            // custom reads that text back into fields if it parses as the chosen type. The
            // callsign is needed for definitions, which get it as their station when that field is
            // blank.
            if (type !== form.type) change({ form: withType(form, type, callsign) });
          }}
        />
      </GroupBody>
      <View>
        {form.type === 'custom' ? (
          <CustomPayload text={form.payload} onChangeText={(payload) => changeForm({ payload })} />
        ) : (
          <PayloadFormFields form={form} problems={problems} ownPosition={ownPosition} onChange={changeForm} />
        )}
        <Text style={[styles.bytes, payloadBytes > MAX_PAYLOAD_BYTES && styles.tooLong]}>
          {t('composer.bytes', { count: payloadBytes, max: MAX_PAYLOAD_BYTES })}
        </Text>
      </View>
    </SettingsGroup>
  );
}

function CustomPayload({
  text,
  onChangeText,
}: {
  readonly text: string;
  readonly onChangeText: (text: string) => void;
}) {
  // Capitalising, correcting and spell checking are all off, because the text is the payload
  // itself and a silent correction would change what is sent.
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  return (
    <GroupBody>
      <View>
        <FieldHeading
          label={t('composer.field.payload')}
          info={{ text: t('composer.field.payload.info'), placement: 'composer.payload' }}
        />
        <TextInput
          multiline
          aria-label={t('composer.field.payload')}
          value={text}
          onChangeText={onChangeText}
          autoCapitalize="none"
          autoCorrect={false}
          spellCheck={false}
          style={[shared.input, styles.payload]}
        />
      </View>
    </GroupBody>
  );
}

/** The channels that the packet goes out on. */
export function ChannelsSection({ edit, change }: Pick<SectionProps, 'edit' | 'change'>) {
  const { type } = useTheme();
  const t = useT();
  // The options come from the present channels, while sendVia holds ids kept with the packet, so a
  // kept id may have no option left. That is why the same ids also go to GoneChannels.
  const channels = useEngineValue(({ config }) => config.channels);
  // An empty list means every channel, not none, and the caption below switches on exactly that.
  // Unselecting the last chip therefore widens the packet to all channels.
  const { sendVia } = edit;
  return (
    <SettingsGroup>
      <GroupBody>
        <StackedChips
          title={t('composer.section.sendVia')}
          anyLabel={t('composer.sendVia.everywhere')}
          values={sendVia}
          options={beaconLinkChoices(channels).map(({ id, label }) => ({ value: id, label }))}
          onChange={(ids) => change({ sendVia: ids })}
        />
        <GoneChannels named={sendVia} />
        <Text style={type.caption}>
          {t(sendVia.length > 0 ? 'composer.sendVia.detail.named' : 'composer.sendVia.detail.everywhere')}
        </Text>
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * The style tooLong is applied after bytes in the style array, so its colour wins over the
 * caption's.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  fields: { gap: 14 },
  fixed: { justifyContent: 'center', borderColor: colors.divider, backgroundColor: colors.bg },
  tocall: { ...type.data, fontSize: 14 },
  payload: { height: 'auto', minHeight: 72, paddingVertical: 10, textAlignVertical: 'top' },
  bytes: { ...type.caption, paddingHorizontal: 16, paddingBottom: 12, textAlign: 'right' },
  tooLong: { color: stateColors.failed },
}));
