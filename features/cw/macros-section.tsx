/*
 * Lists the CW macros kept in the station's config and lets the operator add, edit, reorder,
 * delete or reset them. The macro whose id is in openId is drawn as an editor, the others as plain
 * rows. The editor doesn't write the config itself: it hands a function from list to list up to
 * the section, which applies it to the newest list through updateConfig, and the result comes back
 * down as new props. The editor also keeps its own copy of label and text for typing, so that copy
 * and the config may differ for a while.
 */
import { useRef, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  capitals,
  confirmDialog,
  FieldHeading,
  GroupBody,
  IconChevron,
  makeStyles,
  SectionHeading,
  SettingsGroup,
  SmallButton,
  Touchable,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../ui';
import {
  CW_MACRO_LABEL_LENGTH,
  CW_MACRO_TEXT_LENGTH,
  CW_MAX_MACROS,
  type CwMacro,
  DEFAULT_CW_MACROS,
  newMacroId,
} from './cw-settings';
import { joined, TextChips } from './text-chips';

const PLACEHOLDERS = ['{MYCALL}', '{CALL}'];

/**
 * Changes travel as functions, because the list on the screen may be older than the one in the
 * config by the time a change is applied.
 */
type ChangeMacros = (macros: readonly CwMacro[]) => readonly CwMacro[];

/** The buttons of the send box. */
export function MacrosSection() {
  const t = useT();
  const { type } = useTheme();
  const macros = useEngineValue(({ config }) => config.cwMacros);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // An id and not an index, so the same macro stays open when it moves up or down. At most one is
  // open; null means none.
  const [openId, setOpenId] = useState<string | null>(null);

  const change = (apply: ChangeMacros) =>
    detached(
      'cw.macros',
      updateConfig((newest) => ({ cwMacros: apply(newest.cwMacros) })),
    );

  // Opens the empty macro straight away. Until the config brings the new entry back, no row
  // matches openId and no editor is drawn; then it appears by itself.
  function add() {
    const id = newMacroId(macros);
    change((list) => [...list, { id, label: '', text: '' }]);
    setOpenId(id);
  }

  async function reset() {
    const agreed = await confirmDialog({
      title: t('cw.macros.reset.title'),
      body: t('cw.macros.reset.body'),
      confirmText: t('cw.macros.reset'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    if (!agreed) return;
    // Closing unmounts the editor. Left open, one whose id is also among the defaults would go on
    // showing its old letters, since useState takes the macro only on the first render.
    setOpenId(null);
    await updateConfig(() => ({ cwMacros: DEFAULT_CW_MACROS }));
  }

  return (
    <>
      <SectionHeading
        label={t('cw.macros.heading')}
        info={{ text: t('cw.macros.info'), placement: 'cw.macros', docs: 'cw#macros' }}
      />
      <SettingsGroup>
        {macros.length === 0 && (
          <GroupBody>
            <Text style={type.secondary}>{t('cw.macros.none')}</Text>
          </GroupBody>
        )}
        {macros.map((macro, index) =>
          macro.id === openId ? (
            <MacroEditor
              key={macro.id}
              macro={macro}
              isFirst={index === 0}
              isLast={index === macros.length - 1}
              onChange={change}
              onClose={() => setOpenId(null)}
            />
          ) : (
            <MacroRow key={macro.id} macro={macro} onPress={() => setOpenId(macro.id)} />
          ),
        )}
        <GroupBody>
          <Buttons>
            {macros.length < CW_MAX_MACROS && <SmallButton label={t('cw.macros.add')} onPress={add} />}
            <SmallButton label={t('cw.macros.reset')} onPress={() => detached('cw.macrosReset', reset())} />
          </Buttons>
        </GroupBody>
      </SettingsGroup>
    </>
  );
}

function Buttons({ children }: { readonly children: React.ReactNode }) {
  return <View style={useShared().chipRow}>{children}</View>;
}

/**
 * A macro that was just added has an empty label, so the row falls back to the wording for unnamed
 * ones.
 */
function MacroRow({ macro, onPress }: { readonly macro: CwMacro; readonly onPress: () => void }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <Touchable
      role="button"
      accessibilityHint={t('cw.macro.edit')}
      scaleTo={1}
      wash
      onPress={onPress}
      style={shared.groupRow}
    >
      <View style={shared.rowText}>
        <Text numberOfLines={1} style={type.bodyStrong}>
          {macro.label || t('cw.macro.unnamed')}
        </Text>
        <Text numberOfLines={2} style={styles.text}>
          {macro.text}
        </Text>
      </View>
      <IconChevron />
    </Touchable>
  );
}

interface MacroEditorProps {
  readonly macro: CwMacro;
  readonly isFirst: boolean;
  readonly isLast: boolean;
  readonly onChange: (apply: ChangeMacros) => void;
  readonly onClose: () => void;
}

/** Every letter is kept at once. */
function MacroEditor({ macro, isFirst, isLast, onChange, onClose }: MacroEditorProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { id } = macro;
  // What the station holds comes back too late to be typed into.
  const [{ label, text }, setTyped] = useState(macro);
  // While the station is away, all letters wait as one change: of many at once, an earlier one could be the last to be saved.
  const unsaved = useRef<Partial<CwMacro>>({});
  // Merges what has gathered in unsaved over the macro with this id in the newest list. Typing C,
  // then CQ as the label and K as the text gathers { label: 'CQ', text: 'K' }. If the macro was
  // deleted in the meantime, no entry matches and it isn't brought back.
  const saving = usePendingEdit(() => {
    const change = unsaved.current;
    // Emptied before the change is handed on, so that later letters gather in a fresh object.
    unsaved.current = {};
    onChange((list) => list.map((one) => (one.id === id ? { ...one, ...change } : one)));
  });

  function edit(change: Partial<CwMacro>) {
    setTyped((typed) => ({ ...typed, ...change }));
    // The ref has the letter at once, while the state shows it only in the next render. It has to
    // be filled before commit is called.
    unsaved.current = { ...unsaved.current, ...change };
    saving.edited();
    saving.commit();
  }

  // Gives a press handler: -1 moves the macro towards the start of the list, 1 towards its end.
  const move = (by: -1 | 1) => () => onChange((list) => moved(list, id, by));

  function remove() {
    onClose();
    onChange((list) => list.filter((one) => one.id !== id));
  }

  return (
    <GroupBody>
      <View>
        <FieldHeading strong label={t('cw.macro.label')} />
        <TextInput
          {...capitals((typed) => edit({ label: typed }))}
          aria-label={t('cw.macro.label')}
          autoCorrect={false}
          maxLength={CW_MACRO_LABEL_LENGTH}
          value={label}
          style={shared.input}
        />
      </View>
      <View>
        <FieldHeading strong label={t('cw.macro.text')} />
        <TextInput
          {...capitals((typed) => edit({ text: typed }))}
          multiline
          aria-label={t('cw.macro.text')}
          autoCorrect={false}
          maxLength={CW_MACRO_TEXT_LENGTH}
          value={text}
          style={[shared.input, styles.input]}
        />
      </View>
      <TextChips
        chips={PLACEHOLDERS.map((placeholder) => {
          // The blank put in by joined counts towards the length too: 'CQ' with '{CALL}' becomes
          // 'CQ {CALL}', 9 characters and not 8.
          const longer = joined(text, placeholder);
          // Half a placeholder would go out letter by letter.
          const disabled = longer.length > CW_MACRO_TEXT_LENGTH;
          return { id: placeholder, label: placeholder, disabled, onPress: () => edit({ text: longer }) };
        })}
      />
      <Buttons>
        <SmallButton label={t('common.done')} onPress={onClose} />
        {!isFirst && <SmallButton label={t('cw.macro.up')} onPress={move(-1)} />}
        {!isLast && <SmallButton label={t('cw.macro.down')} onPress={move(1)} />}
        <SmallButton tone="danger" label={t('cw.macro.delete')} onPress={remove} />
      </Buttons>
    </GroupBody>
  );
}

/** The list with one of its macros in the place of its neighbour. */
function moved(list: readonly CwMacro[], id: string, by: -1 | 1): readonly CwMacro[] {
  // Moving b by -1 in a, b, c finds from = 1 and gives b, a, c in a new array. An unknown id gives
  // -1, and a step past either end finds no neighbour; both return the same list untouched.
  const from = list.findIndex((one) => one.id === id);
  const [macro, neighbour] = [list[from], list[from + by]];
  return macro && neighbour ? list.with(from, neighbour).with(from + by, macro) : list;
}

const useStyles = makeStyles(({ type }) => ({
  text: { ...type.data, fontSize: 12, lineHeight: 17 },
  input: { height: 92, paddingVertical: 10, lineHeight: 20, textAlignVertical: 'top' },
}));
