/*
 * Draws the list of settings, either as a screen of its own or as a pane beside the open page.
 * useSettingsFacts gathers what the rows depend on, settingsTopics turns it into topics with rows,
 * and drawRow picks a control for each row. A press leaves by one of three ways: a switch through
 * useSwitches, an action through useActions, a page through openRow. The list keeps no state, so a
 * changed setting shows once the engine's config has changed.
 */
import { type Href, router, usePathname } from 'expo-router';
import { Fragment } from 'react';
import { ScrollView } from 'react-native';
import { useBlocked, useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { HAS_BACK_END } from '../../foundation/build-settings';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { useForumLink } from '../../foundation/remote/forum-links';
import { analyticsConsentAllows, analyticsIsConfigured } from '../../foundation/reports/usage-queue';
import { timeOfDay } from '../../foundation/time/timing';
import {
  NavRow,
  NothingSelected,
  onComputer,
  pushRow,
  SectionHeading,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  useOpenForumLink,
  useRowOpener,
  useShared,
  useSplitLayout,
} from '../../ui';
import { isWithin } from '../../ui/navigation/sections';
import { openSupportThread } from '../support/support-thread';
import { useSaveSetting } from './save-setting';
import {
  type ListedAction,
  type ListedSwitch,
  type SettingsFacts,
  type SettingsRow,
  settingsTopics,
} from './settings-list';

export function SettingsScreen() {
  return useSplitLayout() ? <NothingSelected section="settings" /> : <SettingsList />;
}

/** The same beside the open page. */
export function SettingsListPane() {
  // A row pressed here replaces the open page instead of being stacked on it, while the full
  // screen pushes.
  return <SettingsList pane selectedPage={usePathname()} openRow={useRowOpener('settings')} />;
}

interface SettingsListProps {
  /**
   * Beside a page there is nothing to go back to, so the pane also drops the back button.
   */
  readonly pane?: boolean;
  /** The path of the page that stands beside the list. */
  readonly selectedPage?: string;
  /**
   * Used for rows that lead to a page. Rows with an action don't pass through it.
   */
  readonly openRow?: (href: Href) => void;
}

function SettingsList({ pane = false, selectedPage, openRow = pushRow }: SettingsListProps) {
  const shared = useShared();
  const t = useT();
  const topics = settingsTopics(useSettingsFacts(), t);
  const act = useActions();
  const flip = useSwitches();

  // The kinds of row are told apart by the property they carry. Whatever has neither "setting" nor
  // "action" is taken for a page, so a new kind needs its own branch before the last one.
  function drawRow(row: SettingsRow) {
    const title = t(row.title);
    if ('setting' in row) {
      const { setting, detail, on } = row;
      return (
        <ToggleRow key={title} title={title} detail={t(detail)} value={on} onChange={(next) => flip(setting, next)} />
      );
    }
    if ('action' in row) {
      return <NavRow key={title} title={title} status={row.status} onPress={() => act(row.action)} />;
    }
    const { page, status } = row;
    // On the full screen there is no selectedPage, and no row is marked.
    const selected = selectedPage !== undefined && isWithin(page, selectedPage);
    return (
      <NavRow key={title} title={title} status={status} selected={selected} onPress={() => openRow(page as Href)} />
    );
  }

  // A topic's title may be null, so the title of its first row serves as the key.
  return (
    <SettingsPage title={t('settings.title')} back={!pane}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        {topics.map(({ title, rows }) => (
          <Fragment key={rows[0]?.title}>
            {title !== null && <SectionHeading label={t(title)} />}
            <SettingsGroup>{rows.map(drawRow)}</SettingsGroup>
          </Fragment>
        ))}
      </ScrollView>
    </SettingsPage>
  );
}

function useSettingsFacts(): SettingsFacts {
  const config = useEngineValue((engine) => engine.config);
  // The links count transports in whatever state as the total: three of which two are connected
  // give 2 and 3.
  return {
    config,
    links: useLinkStatusValue(({ transports }) => ({
      connected: transports.filter(({ state }) => state === 'connected').length,
      total: transports.length,
    })),
    blocked: useBlocked().blocked.length,
    stationQueries: useEngineValue(({ stationQueries }) => stationQueries.length),
    userServices: useEngineValue(({ userServices }) => userServices.length),
    deviceIds: useEngineValue(({ deviceIds }) => deviceIds.entryCount),
    usage: { isCounted: analyticsIsConfigured(), isAllowed: analyticsConsentAllows(config.analyticsConsent) },
    hasBackEnd: HAS_BACK_END,
    hasForum: useForumLink('help') !== null,
    onComputer: onComputer(),
    now: timeOfDay(),
  };
}

/**
 * The hooks run while the list is drawn, and the returned function runs on a press. The radio is
 * pushed even from the pane, because openRow isn't asked here.
 */
function useActions(): (action: ListedAction) => void {
  const openAppThread = useEngineValue((engine) => engine.openAppThread);
  const openForum = useOpenForumLink('help');
  return (action) => {
    switch (action) {
      case 'radio':
        return router.push('/radio');
      case 'forum':
        return openForum?.();
      case 'support':
        return openSupportThread({ openAppThread });
    }
  };
}

function useSwitches(): (setting: ListedSwitch, on: boolean) => void {
  const save = useSaveSetting();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (setting, on) => {
    // The consent is stored as a word, not as a boolean, and goes to the config without passing
    // through save.
    if (setting !== 'analyticsConsent') return save(setting, on);
    // Whoever doesn't want to be counted isn't, not even for that.
    detached('settings.analyticsConsent', updateConfig({ analyticsConsent: on ? 'granted' : 'denied' }));
  };
}
