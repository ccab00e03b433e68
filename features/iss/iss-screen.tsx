/*
 * Puts the sections about the space station on one scrolling page. The operator's place is asked
 * for once here and handed to the sections that need it, so the position, the next passes and the
 * list beside the page all go by the same one.
 */
import { ScrollView } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { ForumLink, LearnMore, SettingsPage, useAside, useAsideShown, useShared } from '../../ui';
import { HeardViaIss } from './heard-via-iss';
import { IssBeacon } from './iss-beacon';
import { IssLinks } from './iss-links';
import { IssPassList } from './passes/iss-passes-screen';
import { NextPasses } from './passes/next-passes';
import { PassAlerts } from './passes/pass-alerts-section';
import { useIssHere } from './use-iss-here';
import { WhereItIs } from './where-it-is';

/** Where the space station is, when it comes by, and who got through it. */
export function IssScreen() {
  const shared = useShared();
  const t = useT();
  const { here, asked } = useIssHere(true);
  // While the list of passes stands beside the page, the section with the next ones is left out,
  // as it would tell the same twice.
  const passesBeside = useAsideShown();
  useAside(here ? `iss-passes:${here.latitude},${here.longitude}` : 'iss-passes', () => (
    <IssPassList here={here} beside />
  ));
  return (
    <SettingsPage title={t('iss.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <WhereItIs here={here} asked={asked} />
        {!passesBeside && <NextPasses here={here} />}
        <PassAlerts />
        <IssBeacon />
        <HeardViaIss />
        <IssLinks />
        <LearnMore slug="iss" placement="iss" />
        <ForumLink place="iss" />
      </ScrollView>
    </SettingsPage>
  );
}
