/*
 * Shows a row for each category the user may choose about and hands each pick to the engine. The
 * stored choices are read once through useChoices and then live in the screen's own state, so a
 * pick shows at once without waiting for the engine. A category is kept as two flags, send and
 * receive, but shown as one of four modes; modeOf and choiceOf translate between them.
 */
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import type { SyncChoice, SyncChoices } from '../../../engine/features/cloud';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { Segmented, SettingsGroup, SettingsPage, useShared, useTheme } from '../../../ui';
import { CHOSEN_CATEGORIES, choiceIn } from './settings-catalogue';

/**
 * The order here is the order of the segments, and each value is also the end of a translation
 * key, such as `sync.mode.both`.
 */
const MODES = ['both', 'send', 'receive', 'off'] as const;
type Mode = (typeof MODES)[number];

/**
 * Texts, because a segment's value has to be one; they become numbers when they go to the engine.
 */
const HISTORIES = ['30', '90', 'all'] as const;
type History = (typeof HISTORIES)[number];

/** What this device sends to the user's other devices, and what it takes from them. */
export function SyncChoicesScreen() {
  const shared = useShared();
  const t = useT();
  const setSyncChoice = useEngineValue((engine) => engine.setSyncChoice);
  const setSyncHistoryDays = useEngineValue((engine) => engine.setSyncHistoryDays);
  const { choices, setChoices, history, setHistory } = useChoices();

  function choose(category: string, mode: Mode) {
    const choice = choiceOf(mode);
    // Built from the newest state, so two quick picks in different rows both stay. Other
    // categories keep their choice.
    setChoices((shown) => ({ ...shown, [category]: choice }));
    detached('settings.sync', setSyncChoice(category, choice));
    trackSettingChanged(`sync.${category}`, mode);
  }

  function chooseHistory(chosen: History) {
    setHistory(chosen);
    // 'all' goes out as null, meaning no limit, and '90' as the number 90.
    detached('settings.sync', setSyncHistoryDays(chosen === 'all' ? null : Number(chosen)));
    trackSettingChanged('sync.history', chosen);
  }

  const modes = MODES.map((value) => ({ value, label: t(`sync.mode.${value}`) }));
  const histories = HISTORIES.map((value) => ({ value, label: t(`sync.history.${value}`) }));
  // The history row depends on the choices in the screen's state: setting messages to 'receive'
  // removes it at once, and 'both' brings it back with the value it had.
  return (
    <SettingsPage title={t('sync.choose.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <SettingsGroup title={t('sync.choose.group')} detail={t('sync.choose.intro')}>
          {choices &&
            CHOSEN_CATEGORIES.flatMap((category) => [
              <SyncRow
                key={category.id}
                title={t(`sync.cat.${category.id}`)}
                detail={t(`sync.cat.${category.id}.detail`)}
                value={modeOf(choiceIn(choices, category))}
                options={modes}
                onChange={(mode) => choose(category.id, mode)}
              />,
              category.id === 'messages' && choiceIn(choices, category).send && (
                <SyncRow
                  key="history"
                  title={t('sync.history.title')}
                  detail={t('sync.history.detail')}
                  value={history}
                  options={histories}
                  onChange={chooseHistory}
                />
              ),
            ])}
        </SettingsGroup>
      </ScrollView>
    </SettingsPage>
  );
}

/** What the station holds when the screen opens; from then on, what the user picks. */
function useChoices() {
  const syncChoices = useEngineValue((engine) => engine.syncChoices);
  const syncHistoryDays = useEngineValue((engine) => engine.syncHistoryDays);
  // Null until the engine has answered. No rows are drawn before that, so the user can't pick
  // something that the answer would then replace.
  const [choices, setChoices] = useState<SyncChoices | null>(null);
  const [history, setHistory] = useState<History>('all');
  useEffect(() => {
    // Belongs to this run of the effect. An answer that arrives after the screen has closed, or
    // after a newer run has begun, is ignored.
    let wanted = true;
    detached(
      'settings.sync',
      Promise.all([syncChoices(), syncHistoryDays()]).then(([stored, days]) => {
        if (!wanted) return;
        setChoices(stored);
        // 30 becomes '30' and matches. Null becomes 'null', which matches nothing and so shows as
        // 'all', as does a number that isn't offered, such as 45.
        setHistory(HISTORIES.find((known) => known === String(days)) ?? 'all');
      }),
    );
    return () => {
      wanted = false;
    };
  }, [syncChoices, syncHistoryDays]);
  return { choices, setChoices, history, setHistory };
}

function modeOf({ send, receive }: SyncChoice): Mode {
  if (send) return receive ? 'both' : 'send';
  return receive ? 'receive' : 'off';
}

/**
 * The reverse of modeOf: 'send' gives send true and receive false, which modeOf turns into 'send'
 * again. A new mode has to be added to both.
 */
function choiceOf(mode: Mode): SyncChoice {
  return { send: mode === 'both' || mode === 'send', receive: mode === 'both' || mode === 'receive' };
}

/**
 * The type parameter ties the options to onChange, so a row of modes can't report a history.
 */
interface SyncRowProps<Value extends string> {
  readonly title: string;
  readonly detail: string;
  readonly value: Value;
  readonly options: readonly { readonly value: Value; readonly label: string }[];
  readonly onChange: (value: Value) => void;
}

/**
 * `choice` carries value and onChange on to the segments. Each option also gets the row's title in
 * its spoken label, since 'off' alone wouldn't tell which category it belongs to.
 */
function SyncRow<Value extends string>({ title, detail, options, ...choice }: SyncRowProps<Value>) {
  const { type } = useTheme();
  return (
    <View style={ROW}>
      <Text style={type.bodyStrong}>{title}</Text>
      <Text style={type.caption}>{detail}</Text>
      <View style={CHOICE}>
        <Segmented
          {...choice}
          label={title}
          options={options.map((option) => ({ ...option, a11y: `${title}: ${option.label}` }))}
        />
      </View>
    </View>
  );
}

const ROW = { paddingHorizontal: 16, paddingVertical: 12, gap: 2 } as const;
/**
 * Without flex-start the segments would be stretched to the full width of the row.
 */
const CHOICE = { marginTop: 6, alignItems: 'flex-start' } as const;
