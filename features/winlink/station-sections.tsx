/*
 * Draws three blocks of the Winlink page. Two of them send a command to the bot through the shared
 * desk, which also tells them when their button is disabled and which sent message to report on;
 * an answer comes back through the desk and not from the send call. The mail alert sends nothing
 * to the bot: it rewrites the comment of the primary beacon in the config, and its switch shows
 * what the config then holds.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { compassPoint, KM_PER_MILE } from '../../foundation/locale/format-measure';
import { useT } from '../../foundation/locale/i18n-provider';
import { fonts, makeStyles, SectionHeading, TapSwitch, useShared, useTheme, useUnits } from '../../ui';
import { isPrimaryBeacon } from '../beacon/beacon-profile';
import { SendStatus } from '../delivery/send-status';
import { CommandButton } from '../services/command-button';
import type { WinlinkGateway } from './bot-replies';
import { Field } from './field';
import { hasMailAlert, withMailAlert } from './mailbox/mail-alert';
import type { DeskProps } from './use-winlink-desk';

/**
 * A string, because the values of a command are strings. It also makes the word by which the sent
 * command is found again, so both change together.
 */
const GATEWAYS_ASKED = '3';

/** Winlink tells those who ask for it in their beacon that mail is waiting. */
export function MailAlertsSection() {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Null stands for having no primary beacon. The undefined that `find` gives would pass the
  // `beacon !== null` check below and fail when its comment is read.
  const beacon = useEngineValue(({ config }) => config.beacons.find(isPrimaryBeacon) ?? null);
  // Beaconing as a whole and the beacon itself must both be on, or the warning shows. Without a
  // beacon there is no warning; the row is faded and the switch disabled.
  const beaconing = useEngineValue(({ config }) => config.beaconing);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  function change(on: boolean) {
    // Starts from the beacons the updater is given, not from the one last drawn. The others pass
    // through untouched.
    const changed = updateConfig(({ beacons }) => ({
      beacons: beacons.map((one) => (isPrimaryBeacon(one) ? { ...one, comment: withMailAlert(one.comment, on) } : one)),
    }));
    detached('winlink.alerts', changed);
  }

  return (
    <>
      <SectionHeading
        label={t('winlink.alerts.heading')}
        info={{ text: t('winlink.alerts.info'), placement: 'winlink-alerts' }}
      />
      <View style={[shared.block, styles.row, !beacon && styles.faded]}>
        <View style={styles.texts}>
          <Text style={type.bodyStrong}>{t('winlink.alerts.title')}</Text>
          {beacon && !(beaconing && beacon.enabled) && (
            <Text style={styles.problem}>{t('winlink.alerts.beaconOff')}</Text>
          )}
        </View>
        <TapSwitch
          label={t('winlink.alerts.title')}
          value={beacon !== null && hasMailAlert(beacon.comment)}
          disabled={!beacon}
          onChange={change}
        />
      </View>
    </>
  );
}

/** Puts the station on Winlink's map of its users. */
export function PositionSection({ desk }: DeskProps) {
  const shared = useShared();
  const t = useT();
  // Sending doesn't clear it, so the same comment can be sent again.
  const [comment, setComment] = useState('');
  const { commands } = desk;
  // `sending` holds the command's id here, as no `as` is given. The desk is closed during any
  // send, so the button is also disabled while another command is handed over, and then for as
  // long as an answer to "PR" may come.
  return (
    <>
      <SectionHeading
        label={t('winlink.position.heading')}
        info={{ text: t('winlink.position.info'), placement: 'winlink-position' }}
      />
      <View style={shared.block}>
        <Field
          label={t('winlink.position.comment')}
          value={comment}
          onChangeText={setComment}
          placeholder={t('winlink.position.placeholder')}
          autoCapitalize="sentences"
        />
        <CommandButton
          label={t('winlink.position.button')}
          sending={commands.sending === 'position'}
          disabled={desk.isClosed || desk.isAwaited('PR')}
          onPress={() => commands.send('position', { comment })}
        />
        <SendStatus message={desk.sent('PR')} label="PR" isClosed={desk.isClosed} />
      </View>
    </>
  );
}

/** The stations that carry Winlink by radio. */
export function GatewaysSection({ desk }: DeskProps) {
  const shared = useShared();
  const t = useT();
  const { commands, state } = desk;
  // With "3" this is "G3". The sent command is looked up by its beginning, so this has to agree
  // with the text that `gateways` renders to.
  const sent = `G${GATEWAYS_ASKED}`;
  return (
    <>
      <SectionHeading
        label={t('winlink.gateways.heading')}
        info={{ text: t('winlink.gateways.info'), placement: 'winlink-gateways' }}
      />
      <View style={shared.block}>
        <CommandButton
          label={t('winlink.gateways.button')}
          sending={commands.sending === 'gateways'}
          disabled={desk.isClosed || desk.isAwaited(sent)}
          onPress={() => commands.send('gateways', { count: GATEWAYS_ASKED })}
        />
        <SendStatus message={desk.sent(sent)} label={sent} isClosed={desk.isClosed} />
        {state.gateways?.list.map((gateway) => (
          <GatewayRow key={gateway.callsign} gateway={gateway} />
        ))}
      </View>
    </>
  );
}

function GatewayRow({ gateway }: { readonly gateway: WinlinkGateway }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { distance } = useUnits();
  // `miles` is turned into kilometres before it is formatted: 10 miles go in as about 16.1.
  const { callsign, miles, bearing, frequency, speed, grid } = gateway;
  return (
    <View>
      <Text selectable style={styles.callsign}>
        {callsign}
      </Text>
      <Text style={type.secondary}>
        {t('winlink.gateways.row', {
          distance: distance(miles * KM_PER_MILE, { whole: true }),
          direction: compassPoint(bearing),
          frequency,
          speed,
          grid,
        })}
      </Text>
    </View>
  );
}

/**
 * `minWidth: 0` lets the texts shrink and wrap beside the switch.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  callsign: { fontFamily: fonts.monoSemi, fontSize: 14, color: colors.text },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  faded: { opacity: 0.5 },
  problem: { ...type.secondary, color: stateColors.failed },
}));
