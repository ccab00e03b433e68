/*
 * Shows pictures that arrive as sound, either as one wide workspace or as tabs for receiving,
 * sending and the gallery, and gives way to an explaining page where sound isn't available. One
 * tab state drives both layouts: in the workspace `send` opens the sending pane beside the rest.
 * The address can ask for a tab, a picture to send or the full sky panel, and hooks here turn
 * these requests into state before the parts below get them. Other screens are opened with the
 * function that attendance gives.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { type ReactNode, useEffect, useState } from 'react';
import { Text, useWindowDimensions, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useAsked, useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { canSendSstv } from '../../links/sound/sstv';
import {
  CloseButton,
  goBack,
  IconSettings,
  onHardwareBack,
  routeParam,
  Segmented,
  SettingsPage,
  Touchable,
  useDesktop,
  useScreenFocused,
  useShared,
  useTheme,
  WideButton,
} from '../../ui';
import { useIssHere } from '../iss/use-iss-here';
import { useIssTle } from '../iss/use-iss-tle';
import { useAttendance, useScreenHeldOn } from '../radio/sound/attendance';
import { NoSoundPage } from '../radio/sound/no-sound-page';
import { GalleryTab } from './gallery/gallery-tab';
import { ALL_PICTURES, groupKey, type SstvPicture } from './gallery/sstv-gallery';
import { ListeningControls, ListeningMode, LiveImage, ReceivingHeading, SenderField } from './listening';
import { ReceiveTab } from './receive-tab';
import { SstvSendTab, type SstvSendTabProps } from './sending/send-tab';
import { setSkyVisit, skyShownMode, useSkyVisit } from './sky-visit';
import { SstvSkyPanel } from './sstv-sky-panel';
import { SstvWorkspace } from './sstv-workspace';
import { useSstv } from './use-sstv';

const WORKSPACE_FROM = 1200;

/** Receives pictures that come as sound, keeps them, and sends others. */
export function SstvScreen() {
  const t = useT();
  // The screen proper is a component of its own so that its hooks, attendance and gallery loading
  // among them, run only where sound is available.
  if (useSstv().available) return <Sstv />;
  return <NoSoundPage title={t('sstv.title')} intro={t('sstv.intro')} elsewhere={t('sstv.androidOnly')} slug="sstv" />;
}

type Tab = 'receive' | 'send' | 'pictures';

function Sstv() {
  const t = useT();
  const { colors } = useTheme();
  const { width } = useWindowDimensions();
  // `useDesktop` stands first because a hook has to run on each render; behind the width check it
  // would be skipped in a narrow window.
  const isWorkspace = useDesktop() && width >= WORKSPACE_FROM;
  const { sstv } = useStation();
  const { listening, pictures } = useSstv();
  const open = useAttendance(sstv.attend, 'sstv.leave');
  const { tab, setTab, ...startWith } = useAskedTab();
  const sky = useSkyPanel();
  useAsked('sstv.gallery', sstv.loadGallery);
  useScreenHeldOn('sstv', listening);
  // At hand when a picture comes in.
  useIssTle(true);
  useIssHere(true);

  // In the tabs, back from sending or the gallery goes to receiving first; in the workspace it
  // leaves the screen even while the sending pane is open.
  const isInside = !isWorkspace && tab !== 'receive';
  const focused = useScreenFocused();
  useEffect(() => {
    if (!isInside || !focused) return;
    // Answering true keeps the press from also leaving the screen. It is bound only while focused,
    // or it would take the back presses meant for a screen opened on top.
    return onHardwareBack(() => {
      setTab('receive');
      return true;
    });
  }, [isInside, focused, setTab]);

  // The group goes along so that the picture screen knows which pictures to page through. A caller
  // that names none gets all of them.
  const openPicture = ({ id }: SstvPicture, group = groupKey(ALL_PICTURES)) =>
    open({ pathname: '/sstv-picture', params: { id, group } });
  const header = <Tabs tab={tab} count={pictures.length} onChange={setTab} />;
  const gear = (
    <Touchable
      role="link"
      aria-label={t('sstv.settings.title')}
      hitSlop={10}
      scaleTo={0.9}
      onPress={() => open('/sstv-settings')}
    >
      <IconSettings size={22} color={colors.neutral700} />
    </Touchable>
  );
  return (
    <SettingsPage
      title={t('sstv.title')}
      right={gear}
      wide={isWorkspace}
      onBack={isInside ? () => setTab('receive') : goBack}
    >
      {isWorkspace ? (
        <Workspace
          sky={sky}
          isSending={tab === 'send'}
          onSending={(on) => setTab(on ? 'send' : 'receive')}
          onDetails={openPicture}
          onFullScreen={({ id }) => open({ pathname: '/sstv-view', params: { id } })}
          {...startWith}
        />
      ) : tab === 'send' ? (
        <SstvSendTab header={header} received={pictures} {...startWith} />
      ) : tab === 'pictures' ? (
        <GalleryTab header={header} pictures={pictures} onOpen={openPicture} />
      ) : (
        <ReceiveTab header={header} sky={sky} onOpen={openPicture} onAll={() => setTab('pictures')} />
      )}
    </SettingsPage>
  );
}

/** What the address asks for is done once: the same may be asked for again. */
function useAskedTab() {
  const router = useRouter();
  const params = useLocalSearchParams();
  const [asked, send] = [routeParam(params.tab), routeParam(params.send)];
  // Where sending isn't possible the request counts as none, so the tab starts on receiving and
  // the address is left as it is.
  const isSendAsked = asked === 'send' && canSendSstv();
  const [tab, setTab] = useState<Tab>(isSendAsked ? 'send' : asked === 'pictures' ? 'pictures' : 'receive');
  const [startWith, setStartWith] = useState<string | null>(null);
  // With `tab=send&send=3` this opens sending, keeps '3' for it and empties both parameters. The
  // run that follows ends at the guard, so the user may change tabs freely, and a later request
  // for the same picture is a change again.
  useEffect(() => {
    if (!isSendAsked) return;
    setTab('send');
    if (send !== '') setStartWith(send);
    router.setParams({ tab: undefined, send: undefined });
  }, [isSendAsked, send, router]);
  // Emptied once used, or a send tab mounted later would be handed the same picture again.
  return { tab, setTab, startWith, onStarted: () => setStartWith(null) };
}

interface TabsProps {
  readonly tab: Tab;
  readonly count: number;
  readonly onChange: (tab: Tab) => void;
}

/**
 * The count is left out at zero, and the sending choice where sending isn't possible, which
 * matches the address request being ignored there.
 */
function Tabs({ tab, count, onChange }: TabsProps) {
  const t = useT();
  return (
    <View style={styles.tabs}>
      <Segmented<Tab>
        tabs
        fill
        value={tab}
        options={[
          { value: 'receive', label: t('sstv.tab.receive') },
          ...(canSendSstv() ? [{ value: 'send', label: t('sstv.tab.send') } as const] : []),
          { value: 'pictures', label: count > 0 ? t('sstv.tab.picturesCount', { count }) : t('sstv.tab.pictures') },
        ]}
        onChange={onChange}
      />
    </View>
  );
}

/** The sky panel as it is set for this visit; null while it is closed. */
function useSkyPanel(): ReactNode {
  const params = useLocalSearchParams();
  const [from, rise] = [routeParam(params.from), routeParam(params.rise)];
  const focused = useScreenFocused();
  const setting = useEngineValue(({ config }) => config.sstvSkyChart);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const mode = skyShownMode(useSkyVisit(), setting);
  // The visit's mode lives outside this component, so it is cleared on the way out; otherwise the
  // full panel would still be set at the next visit.
  useEffect(() => {
    setSkyVisit(from === 'iss' ? 'full' : null);
    return () => setSkyVisit(null);
  }, [from]);
  // Stands after all hooks: the effect has to run while the panel is closed, since it is what asks
  // for the full one on `from=iss`.
  if (mode === 'closed') return null;

  function close() {
    // The mode comes from visit and setting together, so both are reset. The visit changes at
    // once, while saving the setting isn't waited for.
    setSkyVisit(null);
    detached('sstv.skyChart', updateConfig({ sstvSkyChart: false }));
  }

  return (
    <SstvSkyPanel
      mode={mode}
      active={focused}
      rise={rise}
      onShrink={() => setSkyVisit('strip')}
      onExpand={() => setSkyVisit('full')}
      onClose={close}
    />
  );
}

interface WorkspaceProps extends Pick<SstvSendTabProps, 'startWith' | 'onStarted'> {
  readonly sky: ReactNode;
  readonly isSending: boolean;
  readonly onSending: (on: boolean) => void;
  readonly onDetails: (picture: SstvPicture) => void;
  readonly onFullScreen: (picture: SstvPicture) => void;
}

function Workspace({ sky, isSending, onSending, onDetails, onFullScreen, ...startWith }: WorkspaceProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const focused = useScreenFocused();
  const { pictures } = useSstv();
  // Kept as an id and looked up in the current list on each render, so a changed picture shows its
  // new data and a deleted one falls back to null.
  const [shownId, setShownId] = useState<string | null>(null);
  const sendHead = (
    <View style={styles.sendHead}>
      <Text role="heading" aria-level={2} style={[type.navTitle, shared.rowText]}>
        {t('sstv.tab.send')}
      </Text>
      <CloseButton onPress={() => onSending(false)} />
    </View>
  );
  return (
    <SstvWorkspace
      pictures={pictures}
      shown={pictures.find(({ id }) => id === shownId) ?? null}
      onShow={(picture) => setShownId(picture?.id ?? null)}
      onDetails={onDetails}
      onFullScreen={onFullScreen}
      live={<LiveImage />}
      controls={
        <>
          <ListeningMode chips />
          <ReceivingHeading />
          <View style={shared.block}>
            <ListeningControls metered={focused} />
            <SenderField />
          </View>
          {sky}
          {canSendSstv() && (
            <View style={styles.sendButton}>
              <WideButton label={t('sstv.tab.send')} disabled={isSending} onPress={() => onSending(true)} />
            </View>
          )}
        </>
      }
      send={isSending && <SstvSendTab header={sendHead} received={pictures} {...startWith} />}
    />
  );
}

const styles = {
  tabs: { paddingHorizontal: 14 },
  sendButton: { paddingHorizontal: 14, paddingTop: 10 },
  sendHead: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 18, paddingVertical: 10 },
} as const;
