/*
 * Words the notices about calls, files, batteries, passing mobiles and emergencies, and hands each
 * to the shared poster with its channel and the place that a click leads to. No state is kept
 * here: file offers and packet calls get an identifier derived from their transfer or call, so
 * that a later dismissal can name the same notification. The others leave the identifier out.
 * Click targets are routes within the app, except for the console alert, which may carry an
 * address.
 */
import type { MobileApproach } from '../../features/stations/mobiles/mobile-approach';
import { API_BASE_URL } from '../../foundation/build-settings';
import { isDesktop } from '../../foundation/desktop';
import { compassPoint, type UnitSet } from '../../foundation/locale/format-measure';
import { t } from '../../foundation/locale/language';
import { MINUTE_MS } from '../../foundation/time/durations';
import type { Notifications } from './api';
import { CONSOLE_CHANNEL } from './channels';
import type { Poster } from './poster';

type EventNotices = Pick<
  Notifications,
  | 'notifyConsoleAlert'
  | 'notifyEmergency'
  | 'notifyMobileAlert'
  | 'notifyTncBattery'
  | 'notifyFileOffer'
  | 'dismissFileOffer'
  | 'notifyFileReceived'
  | 'notifyFileReceiving'
  | 'notifyFileUnsaved'
  | 'notifyFileSendOutcome'
  | 'notifyPacketCall'
  | 'dismissPacketCall'
>;

/** Tells of everything that isn't a message. */
export function eventNotices(poster: Poster): EventNotices {
  const { settings, presented } = poster.backend;
  // Does nothing where the back-end can't reach what it has shown, as on the desktop, whose
  // `presented` is null.
  const dismiss = async (identifier: string) => {
    await poster.attempt(async () => presented?.dismiss(identifier));
  };
  // Posting and dismissing must both build the identifier here, or a dismissal misses its
  // notification. The prefix keeps the two kinds apart: call 7 is `packet-call:7`, transfer 7 is
  // `file-offer:7`.
  const fileOfferNotificationId = (transferId: string) => `file-offer:${transferId}`;
  const packetCallNotificationId = (callId: number) => `packet-call:${callId}`;
  return {
    notifyConsoleAlert: async (title, body, url) => {
      // CHANNELS leaves this channel out, so the usual list doesn't bring it; the await puts its
      // creation before the post that names it. Back-ends without settings skip the step.
      await poster.attempt(async () => settings?.createChannel(CONSOLE_CHANNEL));
      // An address that isConsoleAddress turns down is left out, and the alert is still posted
      // with empty data.
      await poster.post({
        title,
        ...(body !== null && { body }),
        data: url !== null && isConsoleAddress(url) ? { url } : {},
        channel: 'console-alerts',
      });
    },
    notifyEmergency: (callsign) =>
      poster.post({
        title: t('notify.emergency.title', { callsign }),
        body: t(isDesktop() ? 'notify.emergency.body.computer' : 'notify.emergency.body', { callsign }),
        data: { route: { pathname: '/station/[callsign]', params: { callsign } } },
        channel: 'emergency',
      }),
    notifyMobileAlert: (approach, units) =>
      poster.post({
        title: approach.callsign,
        body: mobileText(approach, units),
        data: { route: screen('/mobile-alerts') },
        channel: 'mobile-alerts',
      }),
    notifyTncBattery: (channel, percent, volts) =>
      poster.post({
        title: t('notify.tncBattery.title', { channel }),
        body: t('notify.tncBattery.body', { percent, volts }),
        data: { route: screen('/radio') },
        channel: 'tnc-battery',
      }),
    notifyFileOffer: (transferId, from, name, size) =>
      poster.post({
        identifier: fileOfferNotificationId(transferId),
        title: t('notify.fileOffer.title', { from }),
        body: t('notify.fileOffer.body', { name, size }),
        data: { route: screen('/files') },
        channel: 'radio-files',
      }),
    dismissFileOffer: (transferId) => dismiss(fileOfferNotificationId(transferId)),
    notifyFileReceived: (from, name, size, id) =>
      poster.post({
        title: t('notify.fileReceived.title', { from }),
        body: t('notify.fileReceived.body', { name, size }),
        data: { route: { pathname: '/files-view', params: { id } } },
        channel: 'radio-files',
      }),
    // Silent by two marks that belong together: a channel without sound or vibration, and `quiet`
    // in the data.
    notifyFileReceiving: (from, name) =>
      poster.post({
        title: t('notify.fileReceiving.title'),
        body: t('notify.fileReceiving.body', { name, from }),
        data: { route: screen('/files'), quiet: true },
        channel: 'radio-files-quiet',
      }),
    notifyFileUnsaved: (from, name) =>
      poster.post({
        title: t('notify.fileUnsaved.title'),
        body: t('notify.fileUnsaved.body', { name, from }),
        data: { route: screen('/files') },
        channel: 'radio-files',
      }),
    notifyFileSendOutcome: (title, body) =>
      poster.post({ title, body, data: { route: screen('/files') }, channel: 'radio-files' }),
    notifyPacketCall: (callId, from, radio) =>
      poster.post({
        identifier: packetCallNotificationId(callId),
        title: t('notify.packetCall.title', { from }),
        body: t('notify.packetCall.body', { radio }),
        data: { route: screen('/packet-terminal') },
        channel: 'packet-calls',
      }),
    dismissPacketCall: (callId) => dismiss(packetCallNotificationId(callId)),
  };
}

/**
 * For screens that take no parameters; the empty object keeps the shape equal to that of routes
 * that do.
 */
function screen(pathname: string) {
  return { pathname, params: {} };
}

/** The makers' console; null in a build without a back-end. */
const ADMIN_CONSOLE_URL = API_BASE_URL === '' ? null : new URL('/admin', API_BASE_URL).href;

/** The console is the only address that a notification may lead to, whoever sent it. */
export function isConsoleAddress(url: string): boolean {
  return ADMIN_CONSOLE_URL !== null && url.startsWith(ADMIN_CONSOLE_URL);
}

/**
 * Builds the text from the inside out: the place goes into the lead, and the lead into the
 * sentence about the frequency, if there is one.
 */
function mobileText({ kind, distanceKm, bearing, enteringInMs, frequency }: MobileApproach, units: UnitSet): string {
  const where = t('notify.mobileAlert.where', {
    distance: units.distance(distanceKm),
    bearing: compassPoint(bearing),
  });
  // Closing in without a known time falls back to the text for being in range. The check also
  // narrows `enteringInMs` to a number for the division below.
  const isClosing = kind === 'closing' && enteringInMs !== null;
  // At least one minute is named: 20,000 ms rounds to 0 and becomes 1, while 150,000 ms gives 3.
  const lead = isClosing
    ? t('notify.mobileAlert.closing', { where, minutes: Math.max(1, Math.round(enteringInMs / MINUTE_MS)) })
    : t('notify.mobileAlert.inRange', { where });
  if (!frequency) return lead;
  const { label, tone } = frequency;
  // A label of 145.500 with a tone of 88.5 reads "145.500 88.5".
  return t('notify.mobileAlert.onFrequency', { lead, frequency: tone === null ? label : `${label} ${tone}` });
}
