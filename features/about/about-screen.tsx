/*
 * Draws the page that tells which build is running, lists the legal documents and credits, and
 * links to the makers' sites. The sections fetch what they need themselves, from the engine, the
 * build facts or the running script update, so the screen itself hands down little more than the
 * install id. The title and the build section take the update's id from the same function, so they
 * can't name different ones. The rows for news, documents and sites report the press before they
 * open anything.
 */
import { type Href, router } from 'expo-router';
import { ScrollView, Text, View } from 'react-native';
import type { SocialLink } from '../../engine/features/link-lists';
import { useEngineValue } from '../../engine/use-engine';
import { buildFacts } from '../../foundation/build-facts';
import { WEB_SITE } from '../../foundation/build-settings';
import { desktopBundleId, desktopInfo } from '../../foundation/desktop';
import { dateTimeFull } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { isForumAddress } from '../../foundation/remote/forum-handoff';
import { trackEvent } from '../../foundation/reports/analytics';
import type { MessageKey } from '../../i18n/catalog';
import { appFacts } from '../../native/app-facts';
import { aprsLocation } from '../../native/location';
import { scriptUpdates } from '../../native/script-updates';
import {
  appVersion,
  makeStyles,
  NavRow,
  openExternal,
  openForum,
  SectionHeading,
  SettingsGroup,
  SettingsPage,
  useAside,
  useAsideShown,
  useShared,
  useTheme,
} from '../../ui';
import { withReferral } from '../support/external-lookups';
import { resolveLinkUrl, socialLinkName } from '../support/social-links';
import { AboutUpdates } from '../updates/about-updates';
import { shortUpdateId } from '../updates/update-words';
import { WhatsNewList } from '../whats-new/whats-new-screen';
import { CopyableId } from './copyable-id';

/** Which Quilvane this is, whose work it stands on, and where its makers are found. */
export function AboutScreen() {
  const shared = useShared();
  const t = useT();
  // Where the list of news already stands beside the page, the row that leads to it is left out.
  const newsBeside = useAsideShown();
  useAside('whats-new', () => <WhatsNewList beside />);
  // While this is null, the block with the id is left out altogether.
  const installId = useEngineValue((engine) => engine.installId);
  return (
    <SettingsPage title={t('about.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Title />
        {!newsBeside && <NavRow title={t('whatsNew.title')} onPress={openNews} />}
        <AboutUpdates />
        <ThisBuild />
        {installId !== null && <CopyableId label={t('about.installId')} value={installId} />}
        <Legal />
        <FindUs />
      </ScrollView>
    </SettingsPage>
  );
}

function openNews(): void {
  trackEvent('whatsnew', 'history', 'about');
  router.push('/whats-new' as Href);
}

function Title() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The title shows the version alone for what the app came with, and adds the id only when an
  // update runs.
  const id = runningUpdate();
  const version = appVersion();
  return (
    <View style={styles.title}>
      <Text style={type.hero}>Quilvane</Text>
      <Text style={type.caption}>
        {id === null ? t('about.version', { version }) : t('about.versionUpdate', { version, id })}
      </Text>
    </View>
  );
}

/** As much of its id as tells it from others; null for what the app came with. */
function runningUpdate(): string | null {
  // The bundle of the desktop host goes first, cut to twelve characters: "a1b2c3d4e5f60718"
  // becomes "a1b2c3d4e5f6". The script update is asked only where there is no such bundle, so its
  // id doesn't show while a desktop bundle runs.
  return desktopBundleId()?.slice(0, 12) ?? shortUpdateId(scriptUpdates.running.id);
}

function ThisBuild() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const twelveHour = useEngineValue(({ config }) => config.clockFormat === '12h');
  const { runtimeVersion, channel } = buildFacts();
  const { createdAt } = scriptUpdates.running;
  const id = runningUpdate();
  const host = desktopInfo();
  const location = locationSource();
  // Facts that don't apply here, such as the host's version outside the desktop, stay in the list
  // as empty values and are filtered out when it is drawn. Each text is also the key of its row,
  // so a new line must read differently from the others.
  const lines = [
    t('about.version', { version: appVersion() }),
    host && t('about.desktopVersion', { version: host.version }),
    t('about.build.runtime', { runtime: runtimeVersion ?? t('common.unknown') }),
    t('about.build.channel', { channel: channel ?? t('common.none') }),
    location && t(location),
    id === null ? t('about.runningEmbedded') : t('about.runningUpdate', { id }),
    createdAt === null ? null : t('about.published', { when: dateTimeFull(createdAt, twelveHour) }),
  ];
  return (
    <>
      <SectionHeading label={t('about.thisBuild')} />
      <View style={shared.block}>
        {lines.filter(Boolean).map((line) => (
          <Text key={line} style={type.data}>
            {line}
          </Text>
        ))}
      </View>
    </>
  );
}

/** Who tells this copy where it is. The desktop host asks the browsers of its windows. */
function locationSource(): MessageKey | null {
  // Null leaves the line out of the build facts.
  if (appFacts.platform === 'ios') return null;
  if (appFacts.platform === 'web') return 'about.build.location.web';
  // Only a plain false counts as missing. Without the native module the optional call gives
  // undefined, which isn't false, so the answer is then Play services as well.
  const hasPlayServices = aprsLocation?.isPlayServicesAvailable() !== false;
  return hasPlayServices ? 'about.build.location.playServices' : 'about.build.location.android';
}

/** Made with the page, which phones don't have. */
const LICENCES = '/licences.txt';

/**
 * Parts of the message catalogue's keys must stay literal for the translation to accept them,
 * hence the const assertion. They are drawn in this order.
 */
const CREDITS = ['about.mapCredit', 'about.placesCredit', 'about.fontsCredit'] as const;

function Legal() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Privacy and terms need a web site to build their address from, and the licences exist only on
  // the web. With neither, the list is empty and the group of rows isn't drawn, while the heading
  // and the credits stay. Each name also completes the key of its title, as "terms" does in
  // "about.terms".
  const documents = [
    ...(WEB_SITE ? (['privacy', 'terms'] as const) : []).map((name) => ({ name, address: `${WEB_SITE}/${name}` })),
    ...(appFacts.platform === 'web' ? [{ name: 'libraries', address: LICENCES } as const] : []),
  ];
  return (
    <>
      <SectionHeading label={t('about.legal')} />
      {documents.length > 0 && (
        <SettingsGroup>
          {documents.map(({ name, address }) => (
            <NavRow
              key={name}
              external
              title={t(`about.${name}`)}
              onPress={() => {
                // The untranslated name is reported, so the same link counts as one in every
                // language.
                trackEvent('about', 'link', name);
                void openExternal(address);
              }}
            />
          ))}
        </SettingsGroup>
      )}
      <View style={shared.block}>
        {CREDITS.map((credit) => (
          <Text key={credit} style={type.caption}>
            {t(credit)}
          </Text>
        ))}
      </View>
    </>
  );
}

function FindUs() {
  const t = useT();
  const links = useEngineValue((engine) => engine.socialLinks);
  // Without links the heading goes too, so no empty section remains.
  if (links.length === 0) return null;
  return (
    <>
      <SectionHeading label={t('about.findUs')} />
      <SettingsGroup>
        {links.map((link) => (
          <NavRow
            key={`${link.name}|${link.url}`}
            external
            title={socialLinkName(link, t)}
            onPress={() => openSocialLink(link)}
          />
        ))}
      </SettingsGroup>
    </>
  );
}

function openSocialLink({ name, url }: SocialLink): void {
  trackEvent('about', 'link', name);
  // The version is filled in first, and the referral is added to the finished address. For version
  // 1.2.3, "?from=v{version}#hall" becomes "?from=v1.2.3", then the utm parameters, then "#hall".
  const address = withReferral(resolveLinkUrl(url, appVersion()));
  // Forum addresses have their own way of opening. The test is made on the final address, the same
  // one that is then opened.
  void (isForumAddress(address) ? openForum(address) : openExternal(address));
}

const useStyles = makeStyles(() => ({
  title: { gap: 4, marginHorizontal: 20, marginBottom: 18 },
}));
