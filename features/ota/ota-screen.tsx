/*
 * Shows the on-the-air tab, either as a screen of its own or as the list pane beside another page.
 * Both ways lead through OtaList, which needs the bot's manifest, to OtaPages, where the mode of
 * the tab picks the page: setup, hosting, wrap-up or home. What must outlast a change of page,
 * such as the desk, the host request and the chosen segment, is held in OtaPages and handed down.
 * The same mode decides where "back" leads and what the header says.
 */
import { type Href, Stack, useGlobalSearchParams, usePathname } from 'expo-router';
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { formatCallsign } from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  goBack,
  NothingSelected,
  onHardwareBack,
  pushRow,
  routeParam,
  useRowOpener,
  useScreenFocused,
  useSplitLayout,
  useTheme,
} from '../../ui';
import type { ServiceManifest } from '../services/manifest';
import { ServiceAlerts } from '../services/service-alerts';
import { useThreadsInSight } from '../threads/active-thread';
import { OTA_SERVICE, useOtaManifest } from './bot/use-ota-bot';
import { type HomeSegment, HomeView } from './home-view';
import { HostSetupView } from './hosting/host-setup-view';
import { HostingView } from './hosting/hosting-view';
import { EMPTY_DESK, type OpDesk } from './hosting/op-desk';
import { useHostBeacon } from './hosting/use-host-beacon';
import { useHostRequest } from './hosting/use-host-request';
import { WrapUpView } from './hosting/wrap-up-view';
import { OtaHeader, type OtaHeaderProps } from './ota-header';
import { useOtaStyles } from './use-ota-styles';
import { type OtaTab, useOtaTab } from './use-ota-tab';

/** Hosts on the air and their chasers. */
export function OtaScreen() {
  const inSight = useScreenFocused();
  // In a split layout the list is already in the pane, so this side shows a placeholder instead of
  // a second list.
  return useSplitLayout() ? <NothingSelected section="ota" /> : <OtaList inSight={inSight} />;
}

/** The same beside the page of a host, an op or a conversation. */
export function OtaListPane() {
  const path = usePathname();
  const params = useGlobalSearchParams();
  const openRow = useRowOpener('ota');
  // The slash keeps longer names apart: "/ota-ops" and "/ota-ops/x" match, "/ota-opsx" doesn't.
  const isAt = (page: string) => path === page || path.startsWith(`${page}/`);
  const host = isAt('/ota-host') ? routeParam(params.callsign).toUpperCase() : '';
  return (
    <OtaList
      inSight
      pane
      besideWatches={useThreadBeside(path, params)}
      isBeside={path !== '/ota'}
      selectedHost={host || null}
      opsOpen={isAt('/ota-ops')}
      selectedOp={(isAt('/ota-ops') && routeParam(params.key)) || null}
      openRow={openRow}
    />
  );
}

/** The conversation that the page beside the list follows. */
function useThreadBeside(path: string, params: Readonly<Record<string, unknown>>): string | null {
  const id = routeParam(params.id);
  // The page of a host has no service id in its path, so the bot's own manifest stands for it. The
  // result has the form of a thread id and can be compared with bot.threadId.
  const service = useEngineValue(({ registry }) => {
    const manifest = path.startsWith('/ota-host/')
      ? registry.get(OTA_SERVICE)
      : path.startsWith('/service/') && registry.get(id);
    return manifest ? `service:${manifest.callsign}` : null;
  });
  return path.startsWith('/thread/') ? id || null : service;
}

interface OtaListProps {
  readonly inSight: boolean;
  readonly pane?: boolean;
  readonly besideWatches?: string | null;
  readonly isBeside?: boolean;
  readonly selectedHost?: string | null;
  readonly opsOpen?: boolean;
  readonly selectedOp?: string | null;
  readonly openRow?: (href: Href) => void;
}

function OtaList(props: OtaListProps) {
  const ota = useOtaStyles();
  const { type } = useTheme();
  const t = useT();
  const manifest = useOtaManifest();
  // OtaPages is a component of its own because its hooks need a manifest, and hooks can't be
  // called on a condition.
  if (manifest) return <OtaPages {...props} manifest={manifest} />;
  return (
    <View style={ota.screen}>
      <OtaHeader onBack={props.pane ? undefined : goBack} />
      <Text style={[type.secondary, { padding: 18 }]}>{t('ota.manifestMissing')}</Text>
    </View>
  );
}

function OtaPages(props: OtaListProps & { readonly manifest: ServiceManifest }) {
  const { manifest, inSight, pane = false, besideWatches = null, isBeside = false, opsOpen = false } = props;
  const ota = useOtaStyles();
  const tab = useOtaTab(manifest, inSight);
  const request = useHostRequest(tab.bot);
  const beacon = useHostBeacon(tab.session?.startedAt ?? null);
  // Reset during render, further down, as soon as no session is live. The check compares identity,
  // so the reset must use EMPTY_DESK itself: a fresh empty object would differ each time and
  // render without end.
  const [desk, setDesk] = useState<OpDesk>(EMPTY_DESK);
  const [segment, setSegment] = useState<HomeSegment>(opsOpen ? 'ops' : 'air');
  const [onlyUnworked, setOnlyUnworked] = useState(false);
  const { mode, op, choose, session, bot } = tab;
  // A first press on END would otherwise let the next op end at one.
  if (session?.status !== 'live' && desk !== EMPTY_DESK) setDesk(EMPTY_DESK);

  // Opening an op page switches to the ops, but closing it doesn't switch back, and the operator
  // can still choose another segment meanwhile.
  useEffect(() => {
    if (opsOpen) setSegment('ops');
  }, [opsOpen]);

  // Another conversation beside the list is what the operator reads.
  const follows = inSight && mode !== 'idle' && (besideWatches === null || besideWatches === bot.threadId);
  // Null while the home page is idle, the tab is out of sight or another conversation is open
  // beside it.
  useThreadsInSight(follows ? bot.threadId : null);

  // On these pages "back" means the tab's home page and not leaving the tab.
  const leadsHome = mode === 'host-setup' || (mode === 'chasing' && session?.status === 'live');
  useEffect(() => {
    // With a page beside the list, the back button is left to that page.
    if (!inSight || isBeside || !leadsHome) return;
    // Returning true marks the press as handled, or the router would leave the screen as well. The
    // function that onHardwareBack returns serves as the effect's cleanup.
    return onHardwareBack(() => {
      choose('idle');
      return true;
    });
  }, [inSight, isBeside, leadsHome, choose]);

  function page() {
    if (mode === 'host-setup') return <HostSetupView tab={tab} request={request} beacon={beacon} />;
    if (mode === 'hosting' && op) {
      // Merges into the latest desk, not the rendered one, so two changes in a row don't undo each
      // other.
      const change = (changed: Partial<OpDesk>) => setDesk((known) => ({ ...known, ...changed }));
      return <HostingView tab={tab} op={op} desk={desk} change={change} />;
    }
    if (mode === 'ended' && op) return <WrapUpView tab={tab} op={op} />;
    // Also reached in the modes "hosting" and "ended" as long as there is no op to show.
    return (
      <HomeView
        tab={tab}
        inSight={inSight}
        segment={segment}
        onSegment={setSegment}
        onlyUnworked={onlyUnworked}
        onOnlyUnworked={setOnlyUnworked}
        selectedHost={props.selectedHost ?? null}
        selectedOp={props.selectedOp ?? null}
        openRow={props.openRow ?? pushRow}
      />
    );
  }

  // The swipe back would pop the whole screen, so it is off while "back" leads home. A pane is no
  // screen of the stack and leaves its options alone.
  return (
    <View style={ota.screen}>
      {!pane && <Stack.Screen options={{ gestureEnabled: !leadsHome }} />}
      <OtaHeader
        {...useTitles(tab)}
        backWithin={leadsHome}
        onBack={leadsHome ? () => choose('idle') : pane ? undefined : goBack}
      />
      <ServiceAlerts service={manifest.id} style={{ marginHorizontal: 14, marginBottom: 10 }} />
      {page()}
    </View>
  );
}

function useTitles({ mode, op }: OtaTab): Pick<OtaHeaderProps, 'title' | 'subtitle'> {
  const t = useT();
  const callsign = useEngineValue(({ identity }) => formatCallsign(identity));
  if (mode === 'host-setup') return { title: t('ota.fork.host') };
  // An empty object leaves the header to its own title and subtitle.
  if (mode !== 'hosting') return {};
  const page = op?.fresh?.page;
  // The number is added only while the op's page says it is on the air; before that the subtitle
  // is the callsign alone.
  const number = page?.status === 'on_air' ? ` · ${t('ota.chase.opNumber', { n: page.opNumber })}` : '';
  return { title: t('ota.op.title'), subtitle: callsign + number };
}
