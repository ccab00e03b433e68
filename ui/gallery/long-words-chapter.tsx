/*
 * Puts long German and Japanese texts into the pieces where space is short, to show how they wrap
 * or get cut. The same component is rendered once for each language and takes all its wording from
 * one table, so both halves have the same structure and can be compared piece by piece. Each half
 * keeps its own switch, choices and menu. Most presses do nothing; the menu and the question open
 * for real, because their texts have to fit as well.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { ActionIcon } from '../action-icon';
import { IconMap, IconRadio } from '../icons';
import { confirmDialog } from '../overlays/dialogs';
import { ActionSheet } from '../overlays/sheet';
import { StackedChips, StackedChoice } from '../settings/controls';
import { FieldHeading, GroupBody, SectionHeading, SettingsGroup } from '../settings/groups';
import { ChoiceRow, NavRow, ToggleRow } from '../settings/rows';
import { useShared } from '../settings/shared';
import { StatusBanner } from '../status-banner';
import { TabTitle } from '../tab-title';
import { useTheme } from '../theme';
import { Touchable } from '../touchable';
import { Chapter, Specimens } from './chapter';

/** German words are long, and Japanese may break after every character but not after each one in the right place. */
const WORDS = {
  de: {
    title: 'Benachrichtigungseinstellungen',
    heading: 'Geschwindigkeitsabhängige Bakenaussendung',
    row: 'Empfangsbestätigungen weiterleiten',
    status: 'Funkgerät getrennt – Verbindungsaufbau wird in 30 Sekunden wiederholt',
    detail: 'Nur während die Anwendung im Vordergrund ist und ein Funkgerät angeschlossen wurde',
    choices: ['Automatisch', 'Hochformat', 'Querformat'],
    chips: ['Beliebiges Funkgerät', 'Kurzwellenverbindung 300 Baud', 'Internetverbindung'],
    button: 'STANDORTEINSTELLUNGEN ÖFFNEN',
    cancel: 'Abbrechen',
    confirm: 'Unterhaltung unwiderruflich löschen',
  },
  ja: {
    title: '通知とバックグラウンド動作の設定',
    heading: '速度に応じたビーコン送信間隔',
    row: '受信確認を他の局へ転送する',
    status: '無線機との接続が切れました。30秒後にもう一度接続します',
    detail: 'アプリが前面にあり、無線機が接続されている間だけ有効です',
    choices: ['自動', '縦向き', '横向き'],
    chips: ['すべての無線機', '短波300ボー', 'インターネット接続'],
    button: '位置情報の設定を開く',
    cancel: 'キャンセル',
    confirm: '会話を完全に削除する',
  },
} as const;

/**
 * The two stand at fixed places, so each instance keeps its language for life. That matters
 * because the state of LongWords begins with a word of its language.
 */
export function LongWordsChapter() {
  return (
    <Chapter>
      <LongWords language="de" />
      <LongWords language="ja" />
    </Chapter>
  );
}

/**
 * The language is limited to the keys of WORDS, so the lookup cannot miss. A further language
 * needs the same fields as the other two, with at least one choice and one chip, as the first of
 * each is read on its own.
 */
function LongWords({ language }: { readonly language: keyof typeof WORDS }) {
  const words = WORDS[language];
  const shared = useShared();
  const { type, stateColors } = useTheme();
  // Shared by the row with a status and a toggle and by the plain toggle row below it, so the two
  // switch together.
  const [on, setOn] = useState(true);
  // Holds the label itself, since the options use one text as both value and label; the choices of
  // a language must therefore differ from each other. Typed as string because the first word alone
  // would narrow it to the union of the literals. The choice row and the stacked choice share it:
  // picking 'Querformat' in one selects it in the other.
  const [choice, setChoice] = useState<string>(words.choices[0]);
  // The first chip is the label for any radio and not an option. In German the options are the two
  // that slice(1) leaves, 'Kurzwellenverbindung 300 Baud' and 'Internetverbindung', and none of
  // them is chosen at the start.
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [menu, setMenu] = useState(false);
  // One object for the headings, the group and the toggle row, so that the same long detail also
  // appears as the text of their tips.
  const info = { text: words.detail, placement: 'gallery' };
  const nothing = () => {};
  // Whatever is answered, nothing is deleted: void drops the promise, so this returns nothing to
  // the button or the menu entry that called it. The long confirm text serves as title and as
  // button, which tries it in both widths.
  const ask = () =>
    void confirmDialog({
      title: words.confirm,
      body: words.status,
      cancelText: words.cancel,
      confirmText: words.confirm,
      destructive: true,
    });
  return (
    <>
      <Specimens title={words.heading}>
        <TabTitle title={words.title} meta={<Text style={type.caption}>{words.status}</Text>} />
        <ActionIcon label="Map" onPress={nothing}>
          <IconMap size={17} />
        </ActionIcon>
      </Specimens>
      <StatusBanner tone="error" title={words.status} onClose={nothing}>
        <Text style={type.caption}>{words.detail}</Text>
      </StatusBanner>
      <SectionHeading label={words.heading} info={info} />
      <SettingsGroup title={words.heading} detail={words.detail} info={info}>
        <NavRow title={words.title} status={words.status} leading={<IconRadio size={18} />} onPress={nothing} />
        <NavRow
          title={words.row}
          status={words.status}
          statusLines={2}
          toggle={{ value: on, onChange: setOn }}
          onPress={nothing}
        />
        <ToggleRow title={words.row} detail={words.detail} value={on} onChange={setOn} info={info} />
        <ChoiceRow
          title={words.row}
          detail={words.detail}
          value={choice}
          onChange={setChoice}
          options={words.choices.map((label) => ({ value: label, label }))}
        />
        <GroupBody>
          <FieldHeading label={words.heading} info={info} />
          <StackedChoice
            title={words.heading}
            value={choice}
            options={words.choices.map((label) => ({ value: label, label }))}
            onChange={setChoice}
          />
          <StackedChips
            title={words.heading}
            anyLabel={words.chips[0]}
            values={chosen}
            options={words.chips.slice(1).map((label) => ({ value: label, label }))}
            onChange={setChosen}
          />
        </GroupBody>
      </SettingsGroup>
      <View style={shared.block}>
        <View style={shared.inlineRow}>
          <Touchable role="button" style={shared.smallButton} onPress={() => setMenu(true)}>
            <Text style={shared.smallButtonText}>{words.button}</Text>
          </Touchable>
          <Text style={[shared.statusText, { color: stateColors.delivered }]}>{words.cancel}</Text>
        </View>
        <Touchable role="button" style={shared.wideButton} onPress={ask}>
          <Text style={shared.wideButtonText}>{words.button}</Text>
        </Touchable>
      </View>
      <ActionSheet
        visible={menu}
        title={words.heading}
        subtitle={words.status}
        onClose={() => setMenu(false)}
        actions={[
          { label: words.row, detail: words.detail, onPress: nothing },
          { label: words.confirm, destructive: true, onPress: ask },
        ]}
      />
    </>
  );
}
