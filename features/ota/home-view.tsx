/*
 * Draws a page with a segmented control on top and one of three bodies below it, plus a bar under
 * the scroll area while the segment is 'air'. The caller owns the segment: a tap goes through
 * choose to onSegment, and the new value returns as a prop. Hosts and ops are read whichever
 * segment is open, because their numbers label the control, and the same objects then feed the two
 * lists. HostBar changes the shared tab through tab.choose.
 */
import type { Href } from 'expo-router';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { HAS_BACK_END } from '../../foundation/build-settings';
import { minutesLeft } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { ForumLink, IconOta, useTheme } from '../../ui';
import { ServiceLinks } from '../services/service-intro';
import { OnAirList } from './chasing/on-air-list';
import { useHosts } from './chasing/use-hosts';
import { OtaPrimaryButton, OtaSectionLabel, OtaSegments } from './kit';
import { OtaOpsList } from './record/ops-list';
import { OtaRecord } from './record/record-view';
import { useOtaOps } from './record/use-ota-ops';
import { YouStrip } from './record/you-strip';
import { useSiteAllowed } from './site/use-programme-site';
import { useOtaStyles } from './use-ota-styles';
import type { OtaTab } from './use-ota-tab';

/** Who is on the air, the user's own ops, and what they have brought. */
export type HomeSegment = 'air' | 'ops' | 'record';

export interface HomeViewProps {
  readonly tab: OtaTab;
  readonly inSight: boolean;
  readonly segment: HomeSegment;
  readonly onSegment: (segment: HomeSegment) => void;
  /**
   * Not read in this component: it reaches OnAirList through the props spread, as do
   * onOnlyUnworked and selectedHost. Renaming one of them here changes what that list receives.
   */
  readonly onlyUnworked: boolean;
  readonly onOnlyUnworked: (only: boolean) => void;
  /** What is open beside the list. */
  readonly selectedHost: string | null;
  readonly selectedOp: string | null;
  readonly openRow: (href: Href) => void;
}

export function HomeView(props: HomeViewProps) {
  const { tab, inSight, segment, onSegment, selectedOp, openRow } = props;
  const ota = useOtaStyles();
  const { type } = useTheme();
  const t = useT();
  const ownCall = useEngineValue(({ identity }) => identity.call);
  const hosts = useHosts(tab);
  const ops = useOtaOps();
  const isSiteAllowed = useSiteAllowed();
  // Adds up unread over the current ops, so 2, 0 and 3 give 5, and an empty list gives 0. The
  // 'ops' segment therefore counts unread items, while 'air' counts rows.
  const unread = ops.current.reduce((sum, op) => sum + op.unread, 0);

  // Reports the choice and then passes it up; nothing is kept here. A press on YouStrip calls
  // onSegment directly, so it sends no 'section' event from this function.
  function choose(next: HomeSegment) {
    trackEvent('ota', 'section', next);
    onSegment(next);
  }

  // HostBar stands outside the ScrollView so that it stays put while the list moves. With
  // "handled", a tap on a button or row works at once even with the keyboard open, instead of
  // being spent on closing it.
  return (
    <View style={ota.screen}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={ota.page}>
        <Text style={type.secondary}>{t('ota.home.what')}</Text>
        <OtaSegments
          value={segment}
          onChange={choose}
          options={[
            { value: 'air', label: t('ota.seg.air'), count: hosts.rows.length },
            { value: 'ops', label: t('ota.seg.ops'), count: unread },
            // Only the programme's site knows it, and only a back-end can ask that.
            ...(HAS_BACK_END ? [{ value: 'record', label: t('ota.seg.record') } as const] : []),
          ]}
        />
        {segment === 'ops' && <OtaOpsList embedded data={ops} openRow={openRow} selectedKey={selectedOp} />}
        {segment === 'record' && <OtaRecord ownCall={ownCall} internetAllowed={isSiteAllowed} focused={inSight} />}
        {segment === 'air' && (
          <>
            {isSiteAllowed && <YouStrip profile={tab.site.profile} onPress={() => onSegment('record')} />}
            <OnAirList {...props} hosts={hosts} />
            <OtaSectionLabel text={t('ota.home.more')} />
            <ServiceLinks manifest={tab.bot.manifest} style={{ marginHorizontal: 0, marginVertical: 0 }} />
            <ForumLink place="ota" />
          </>
        )}
      </ScrollView>
      {segment === 'air' && <HostBar tab={tab} />}
    </View>
  );
}

/** The way into hosting, or back to the op that runs. */
function HostBar({ tab }: { readonly tab: OtaTab }) {
  const ota = useOtaStyles();
  const { colors } = useTheme();
  const t = useT();
  const hasRfPath = useLinkStatusValue((view) => view.hasRfPath);
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const { session, op } = tab;
  // Both are needed, since the label takes its minutes from the op; a live session without one
  // gets the hosting button below. This early return must stay after the hooks, which React needs
  // to run in the same order on every render.
  if (session?.status === 'live' && op) {
    return (
      <View style={ota.bottomBar}>
        <OtaPrimaryButton
          label={t('ota.home.backToOp', { left: minutesLeft(op.timeLeft.ms) })}
          onPress={() => tab.choose('idle')}
        />
      </View>
    );
  }

  // An RF path decides first, even if there is a lease holder. Without a path, the holder is named
  // if there is one.
  function way(): string {
    if (hasRfPath) return t('ota.home.hostReady');
    return holder === null ? t('ota.home.hostNoRadio') : t('ota.home.hostVia', { holder });
  }

  return (
    <View style={ota.bottomBar}>
      <OtaPrimaryButton
        icon={<IconOta size={18} color={colors.onBrand} />}
        label={t('ota.home.host')}
        onPress={() => tab.choose('host-setup')}
      />
      <Text style={[ota.meta, { textAlign: 'center' }]}>{way()}</Text>
    </View>
  );
}
