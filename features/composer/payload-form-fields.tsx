/*
 * Renders the input fields for each payload type except custom text. A table maps the type to a
 * component; these components combine small shared pieces such as text fields, coordinates and the
 * symbol row. All values live in one form object held by the caller, mostly as typed strings, and
 * each input reports only the fields it changes. Problems arrive as one list and are matched to
 * inputs by field name, and by index where a field is a list.
 */
import { type ReactNode, useState } from 'react';
import { Text, type TextInputProps, View } from 'react-native';
import { utf8Length } from '../../core';
import type { LatLon } from '../../foundation/great-circle';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import {
  GroupBody,
  IconChevron,
  makeStyles,
  StackedChoice,
  SymbolGlyph,
  SymbolPicker,
  symbolLabel,
  ToggleRow,
  Touchable,
  useShared,
  useTheme,
} from '../../ui';
import { type FormProblem, MAX_MESSAGE_BYTES } from './build-payload';
import { FormField, type FormFieldProps, Pair, SlotGrid } from './form-field';
import {
  ANALOG_COUNT,
  DEFINITION_KINDS,
  DEFINITION_NAME_COUNT,
  EQUATION_COUNT,
  GENERAL_QUERIES,
  type PayloadForm,
  type PayloadType,
} from './payload-form';

/**
 * The onChange callback takes a partial form, and the caller must merge it into the rest. The
 * components here pass only their own fields and rely on the others being kept.
 */
interface PayloadFormProps {
  readonly form: PayloadForm;
  readonly problems: readonly FormProblem[];
  /** Where the station is, as far as that is known. */
  readonly ownPosition: LatLon | null;
  readonly onChange: (change: Partial<PayloadForm>) => void;
}

/** The fields that the payload of the form's type is built from. */
export function PayloadFormFields(props: PayloadFormProps) {
  // The capital letter matters: JSX treats a lowercase tag as a built-in element name, not as a
  // variable. The null for custom makes the result null, so nothing is rendered.
  const Fields = FIELDS[props.form.type];
  return Fields && <Fields {...props} />;
}

/**
 * The Record type demands an entry for each payload type, so a new one fails to compile until it
 * is added here. Object and item share one component, which React keeps mounted when the type
 * switches between them; other switches mount a new one.
 */
const FIELDS: Readonly<Record<PayloadType, ((props: PayloadFormProps) => ReactNode) | null>> = {
  position: PositionFields,
  // The inline component is created once with the table. Made during a render instead, it would be
  // a new component type each time, and React would remount the input and lose its focus while
  // typing.
  status: (props) => (
    <Body>
      <TextField {...props} field="text" label="composer.form.statusText" />
    </Body>
  ),
  object: MarkerFields,
  item: MarkerFields,
  weather: WeatherFields,
  message: MessageFields,
  telemetry: TelemetryFields,
  definitions: DefinitionFields,
  query: QueryFields,
  custom: null,
};

function PositionFields(props: PayloadFormProps) {
  const t = useT();
  const { form, onChange } = props;
  // The toggle stands outside Body because it is a row of its own in the group, not one of the
  // spaced fields.
  return (
    <>
      <Body>
        <Place {...props} />
        <SymbolRow {...props} />
        <Comment {...props} />
      </Body>
      <ToggleRow
        title={t('composer.form.messaging')}
        detail={t('composer.form.messaging.detail')}
        value={form.messaging}
        onChange={(messaging) => onChange({ messaging })}
      />
    </>
  );
}

/** Of an object or an item. */
function MarkerFields(props: PayloadFormProps) {
  const t = useT();
  const { form, onChange } = props;
  // Objects and items differ here only in the help for the name; all other inputs are the same for
  // both.
  const info = form.type === 'item' ? 'composer.form.name.item' : 'composer.form.name.object';
  return (
    <>
      <Body>
        <TextField {...props} field="name" label="composer.form.name" info={info} />
      </Body>
      <ToggleRow
        title={t('composer.form.live')}
        detail={t('composer.form.live.detail')}
        value={form.live}
        onChange={(live) => onChange({ live })}
      />
      <Body>
        <Place {...props} />
        <SymbolRow {...props} />
        <Comment {...props} />
      </Body>
    </>
  );
}

function WeatherFields(props: PayloadFormProps) {
  // The keyboard with punctuation offers a minus sign and a decimal point, which a temperature
  // such as -5 needs and a plain number pad may lack. The shared object spares each field from
  // repeating it, and "as const" keeps the keyboard name a literal type that the prop accepts.
  const number = { ...props, keyboard: 'numbers-and-punctuation' } as const;
  return (
    <Body>
      <Place {...props} />
      <Pair>
        <TextField {...number} field="windDirection" label="composer.form.windDirection" />
        <TextField {...number} field="windSpeed" label="composer.form.windSpeed" />
      </Pair>
      <Pair>
        <TextField {...number} field="windGust" label="composer.form.windGust" />
        <TextField {...number} field="temperature" label="composer.form.temperature" />
      </Pair>
      <Pair>
        <TextField {...number} field="rain1h" label="composer.form.rain1h" />
        <TextField {...number} field="rain24h" label="composer.form.rain24h" />
      </Pair>
      <Pair>
        <TextField {...number} field="rainMidnight" label="composer.form.rainMidnight" />
        <TextField {...number} field="humidity" label="composer.form.humidity" />
      </Pair>
      <TextField {...number} field="pressure" label="composer.form.pressure" />
      <Comment {...props} />
    </Body>
  );
}

function MessageFields(props: PayloadFormProps) {
  const styles = useStyles();
  const t = useT();
  // The count is in UTF-8 bytes, not characters, to compare with the byte limit shown beside it:
  // "é" counts as 2.
  const count = utf8Length(props.form.text);
  return (
    <Body>
      <TextField {...props} field="to" label="composer.form.to" caps placeholder="N0CALL" />
      <TextField
        {...props}
        field="text"
        label="composer.form.messageText"
        after={<Text style={styles.count}>{t('composer.bytes', { count, max: MAX_MESSAGE_BYTES })}</Text>}
      />
      <TextField {...props} field="messageId" label="composer.form.messageId" info="composer.form.messageId.info" />
    </Body>
  );
}

function TelemetryFields(props: PayloadFormProps) {
  const { form, onChange } = props;
  // The readings are one list, so the grid hands back the whole new array and it replaces
  // form.analog in a single change. The bits stay a string of digits, which keeps leading zeros
  // such as in "00000101".
  return (
    <Body>
      <TextField {...props} field="sequence" label="composer.form.sequence" keyboard="numbers-and-punctuation" />
      <SlotGrid
        count={ANALOG_COUNT}
        columns={ANALOG_COUNT}
        label={channelName}
        values={form.analog}
        numeric
        problemFor={problemsIn(props, 'analog')}
        onChange={(analog) => onChange({ analog })}
      />
      <TextField
        {...props}
        field="bits"
        label="composer.form.bits"
        info="composer.form.bits.info"
        keyboard="number-pad"
      />
      <Comment {...props} />
    </Body>
  );
}

function DefinitionFields(props: PayloadFormProps) {
  const { type } = useTheme();
  const t = useT();
  const { form, onChange } = props;
  // The kind chooses both the caption and the list below. Switching it changes only form.kind, so
  // what was entered for another kind is there again on return.
  return (
    <Body>
      <StackedChoice
        title={t('composer.form.kind')}
        value={form.kind}
        options={DEFINITION_KINDS.map((kind) => ({ value: kind, label: kind }))}
        onChange={(kind) => onChange({ kind })}
      />
      <Text style={type.caption}>{t(`composer.form.kind.${form.kind}`)}</Text>
      <TextField
        {...props}
        field="definitionsFor"
        label="composer.form.definitionsFor"
        info="composer.form.definitionsFor.info"
        caps
      />
      <DefinitionList {...props} />
    </Body>
  );
}

function DefinitionList(props: PayloadFormProps) {
  const { form, onChange } = props;
  switch (form.kind) {
    // Both kinds edit the same form.names, so names typed under PARM also appear under UNIT after
    // switching.
    case 'PARM':
    case 'UNIT':
      return (
        <SlotGrid
          count={DEFINITION_NAME_COUNT}
          columns={2}
          label={channelName}
          values={form.names}
          onChange={(names) => onChange({ names })}
        />
      );
    // The equations lie in one flat list, three coefficients for each reading. Index 7 gives
    // floor(7 / 3) = 2 and 7 % 3 = 1, which is labelled "A3 b". The three columns put each reading
    // on a row of its own.
    case 'EQNS':
      return (
        <SlotGrid
          count={EQUATION_COUNT}
          columns={3}
          label={(index) => `${channelName(Math.floor(index / 3))} ${'abc'[index % 3]}`}
          values={form.equations}
          numeric
          problemFor={problemsIn(props, 'equations')}
          onChange={(equations) => onChange({ equations })}
        />
      );
    // This is the same form.bits that the telemetry fields edit, here under another label, so a
    // value typed for one shows up in the other.
    case 'BITS':
      return (
        <>
          <TextField
            {...props}
            field="bits"
            label="composer.form.bitSense"
            info="composer.form.bitSense.info"
            keyboard="number-pad"
          />
          <TextField {...props} field="title" label="composer.form.title" />
        </>
      );
  }
}

/** The readings, then the bits. */
function channelName(index: number): string {
  // Numbering restarts at the bits: index 0 is A1, index ANALOG_COUNT - 1 is the last A, and index
  // ANALOG_COUNT is B1.
  return index < ANALOG_COUNT ? `A${index + 1}` : `B${index - ANALOG_COUNT + 1}`;
}

/**
 * Returns a lookup for the grid, which asks by slot. Both field and index must match, so a problem
 * in one slot marks only that slot; a slot without one gets undefined.
 */
function problemsIn({ problems }: PayloadFormProps, field: 'analog' | 'equations') {
  return (index: number) => problems.find((problem) => problem.field === field && problem.index === index);
}

function QueryFields({ form, onChange }: PayloadFormProps) {
  const { type } = useTheme();
  const t = useT();
  return (
    <Body>
      <StackedChoice
        title={t('composer.form.query')}
        value={form.query}
        options={GENERAL_QUERIES.map((query) => ({ value: query, label: `?${query}?` }))}
        onChange={(query) => onChange({ query })}
      />
      <Text style={type.caption}>{t(`composer.form.query.${form.query}`)}</Text>
    </Body>
  );
}

// What several types have

type TextFieldName = {
  /**
   * Keeps only the fields that hold free text. The first test drops booleans and lists; the second
   * drops unions of fixed strings such as kind, because plain string doesn't fit into them.
   * TextField can therefore write any typed text into its field without breaking the form's types.
   */
  readonly [Field in keyof PayloadForm]: PayloadForm[Field] extends string
    ? string extends PayloadForm[Field]
      ? Field
      : never
    : never;
}[keyof PayloadForm];

/**
 * Labels and help are message keys, not texts; TextField translates them, so callers need no
 * translator of their own.
 */
interface TextFieldProps extends PayloadFormProps, Pick<FormFieldProps, 'caps' | 'placeholder' | 'after'> {
  readonly field: TextFieldName;
  readonly label: MessageKey;
  readonly info?: MessageKey;
  readonly keyboard?: TextInputProps['keyboardType'];
}

/**
 * Takes ownPosition out by name so that it doesn't travel on to FormField with the remaining look
 * props. A problem that has an index is skipped here, since it belongs to a slot of a grid. The
 * field's name serves three purposes: it selects the value, the problem and the key of the
 * reported change.
 */
function TextField({ form, problems, onChange, ownPosition: _, field, label, info, ...look }: TextFieldProps) {
  const t = useT();
  return (
    <FormField
      {...look}
      label={t(label)}
      info={info && { text: t(info), placement: `composer.${field}` }}
      value={form[field]}
      problem={problems.find((problem) => problem.field === field && problem.index === undefined)}
      onChangeText={(text) => onChange({ [field]: text })}
    />
  );
}

/**
 * One wrapper, so that every type with a comment edits the same form field under the same label.
 */
function Comment(props: PayloadFormProps) {
  return <TextField {...props} field="comment" label="composer.form.comment" />;
}

function Place(props: PayloadFormProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { ownPosition, onChange } = props;
  const number = { ...props, keyboard: 'numbers-and-punctuation' } as const;
  // The button exists only while a position is known. It writes both coordinates in one change,
  // because two separate calls would each spread the same old form and the second would restore
  // the old latitude. With toFixed(5), 38.2527 becomes "38.25270", a string like those typed by
  // hand.
  return (
    <>
      <Pair>
        <TextField {...number} field="latitude" label="composer.form.latitude" placeholder="38.25270" />
        <TextField {...number} field="longitude" label="composer.form.longitude" placeholder="-85.75850" />
      </Pair>
      {ownPosition && (
        <Touchable
          role="button"
          style={[shared.miniButton, styles.atStart]}
          onPress={() =>
            onChange({ latitude: ownPosition.latitude.toFixed(5), longitude: ownPosition.longitude.toFixed(5) })
          }
        >
          <Text style={shared.miniButtonText}>{t('composer.form.useMyPosition')}</Text>
        </Touchable>
      )}
    </>
  );
}

function SymbolRow({ form, onChange }: PayloadFormProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [choosing, setChoosing] = useState(false);
  // Table and code identify a symbol only together, so they are read as a pair and written back in
  // one change. Setting just one of them would show a different symbol.
  const { symbolTable: table, symbolCode: code } = form;
  // Whether the picker is open is local state and not part of the form, so opening or closing it
  // doesn't count as an edit of the packet.
  return (
    <>
      <Touchable role="button" style={styles.symbol} onPress={() => setChoosing(true)}>
        <View style={shared.leadingBox}>
          <SymbolGlyph table={table} code={code} size={22} />
        </View>
        <View style={shared.rowText}>
          <Text style={type.caption}>{t('composer.form.symbol')}</Text>
          <Text style={type.bodyStrong}>{symbolLabel(table, code)}</Text>
        </View>
        <IconChevron />
      </Touchable>
      <SymbolPicker
        visible={choosing}
        selected={{ table, code }}
        onClose={() => setChoosing(false)}
        onPick={(symbol) => onChange({ symbolTable: symbol.table, symbolCode: symbol.code })}
      />
    </>
  );
}

/**
 * The inner View carries the gap between the fields, so the inputs placed in it need no margins of
 * their own.
 */
function Body({ children }: { readonly children: ReactNode }) {
  return (
    <GroupBody>
      <View style={useStyles().body}>{children}</View>
    </GroupBody>
  );
}

const useStyles = makeStyles(({ type }) => ({
  body: { gap: 14 },
  count: { ...type.caption, marginTop: 5, textAlign: 'right' },
  atStart: { alignSelf: 'flex-start' },
  symbol: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 44 },
}));
