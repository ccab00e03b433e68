/*
 * Shows the Winlink mail service as one scrollable set of sections inside the common bot screen.
 * `WinlinkScreen` picks the address to talk to and hands `Mail` over as the content, which
 * `BotScreen` fills with the bot's props. `Mail` derives one desk from those props and passes it
 * to the sections that need it, so that they work on the same conversation and the same commands.
 * The only state kept here is the reply that the mailbox hands to the send form.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { useEngine, useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { ChoiceRow, ProblemText, routeParam, SectionHeading, useShared } from '../../ui';
import { type BotProps, BotScreen } from '../services/bots/bot-screen';
import { ServiceLinks } from '../services/service-intro';
import { chooseWinlinkAddress, WINLINK_SERVICE, winlinkAddress } from '../services/winlink-address';
import { AcceptListSection, SavedNamesSection } from './address-book-sections';
import { DraftCard, JobCard } from './job-card';
import { LoginSection } from './login/login-section';
import { MailboxSection } from './mailbox/mailbox-section';
import { SendSection } from './send-section';
import { GatewaysSection, MailAlertsSection, PositionSection } from './station-sections';
import { type DeskProps, type Reply, useWinlinkDesk } from './use-winlink-desk';

/** E-mail over APRS: everything that the Winlink bot can do, without its commands. */
export function WinlinkScreen() {
  const t = useT();
  // The address depends on both the registry and the configured choice, so it is read through
  // `useEngineValue` rather than once from the engine.
  const address = useEngineValue(({ registry, config }) => winlinkAddress(registry, config.winlinkAddress));
  return (
    <BotScreen
      service={WINLINK_SERVICE}
      title={t('winlink.title')}
      subtitle={t('winlink.subtitle')}
      missing={t('winlink.manifestMissing')}
      address={address}
      notesInTip
      content={Mail}
    />
  );
}

function Mail(bot: BotProps) {
  const shared = useShared();
  const params = useLocalSearchParams();
  // One desk for all sections: a `useWinlinkDesk` in each of them would give each its own
  // `commands`, and the problem shown below would miss theirs.
  const desk = useWinlinkDesk(bot);
  // Set by `MailboxSection` and read by `SendSection`. It starts as null, when the form has only
  // the `to` of the route to go by.
  const [reply, setReply] = useState<Reply | null>(null);
  return (
    <>
      <AddressSection desk={desk} />
      <LoginSection desk={desk} />
      <JobCard desk={desk} />
      <DraftCard desk={desk} />
      <MailboxSection desk={desk} onReply={setReply} />
      <SendSection desk={desk} to={routeParam(params.to)} reply={reply} />
      <AcceptListSection desk={desk} />
      <SavedNamesSection desk={desk} />
      <MailAlertsSection />
      <PositionSection desk={desk} />
      <GatewaysSection desk={desk} />
      {desk.commands.problem !== null && (
        <View style={shared.block}>
          <ProblemText text={desk.commands.problem} />
        </View>
      )}
      <ServiceLinks manifest={bot.manifest} />
    </>
  );
}

/** Winlink answers at two addresses, and now and then at one of them alone. */
function AddressSection({ desk: { manifest, address } }: DeskProps) {
  const t = useT();
  const engine = useEngine();
  const addresses = engine.registry.addressesOf(manifest);
  // With one address or none there is nothing to choose, so the heading goes too.
  if (addresses.length < 2) return null;
  return (
    <>
      <SectionHeading
        label={t('winlink.address.heading')}
        info={{ text: t('winlink.address.info'), placement: 'winlink-address' }}
      />
      <ChoiceRow
        title={t('winlink.address.title')}
        detail={t('winlink.address.detail')}
        value={address}
        options={addresses.map((value) => ({ value, label: value }))}
        onChange={(picked) =>
          detached('winlink.setAddress', chooseWinlinkAddress(engine, picked, 'picked on the Winlink screen'))
        }
      />
    </>
  );
}
