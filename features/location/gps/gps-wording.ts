/*
 * Turns a receiver's status into translated text, without state or side effects. The status line
 * names the port and picks a sentence by kind. The row text appends the accuracy to it, while the
 * detail text joins fix mode and accuracy, then adds where the accuracy comes from. Parts that
 * aren't known are null and drop out before joining.
 */
import type { UnitSet } from '../../../foundation/locale/format-measure';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import { gpsPortName } from './gps-ports';
import type { GpsReceiverStatus } from './gps-setting';
import { parseGpsdPortId } from './gpsd-address';

type Units = Pick<UnitSet, 'altitude'>;

/** How the receiver fares, in one line. */
export function gpsStatusLine(status: GpsReceiverStatus, t: Translate): string {
  // The only kind without a port, so it has to be gone before the port is read below.
  if (status.kind === 'off') return t('gps.status.off');
  const port = gpsPortName(status.port);
  const isNetwork = parseGpsdPortId(status.port) !== null;
  switch (status.kind) {
    case 'connecting':
      return t(isNetwork ? 'gps.status.connectingNetwork' : 'gps.status.connecting', { port });
    case 'unavailable':
      return t(isNetwork ? 'gps.status.unavailableNetwork' : 'gps.status.unavailable', { port });
    case 'no-data':
      return t('gps.status.noData', { port });
    case 'no-fix':
      return t('gps.status.noFix', { port });
    case 'fix':
      // Tests for null, not for falsy: a count of 0 still gets the sentence with a count.
      return status.satellites === null
        ? t('gps.status.fixNoCount', { port })
        : t('gps.status.fix', { port, count: status.satellites });
  }
}

/** The same with how good the fix is, for rows that lead to the receiver. */
export function gpsRowStatus(status: GpsReceiverStatus, t: Translate, units: Units): string {
  return [gpsStatusLine(status, t), gpsAccuracyText(status, t, units)].filter((part) => part !== null).join(' · ');
}

/** How good the fix is and how that is known; null without one. */
export function gpsAccuracyDetail(status: GpsReceiverStatus, t: Translate, units: Units): string | null {
  if (status.kind !== 'fix') return null;
  const mode = status.fixMode && t(`gps.fix.${status.fixMode}`);
  const fix = [mode, gpsAccuracyText(status, t, units)].filter((part) => part !== null).join(' · ');
  // A fix may come with neither mode nor accuracy; that gives null too, not an empty text.
  if (fix === '') return null;
  const origin = accuracyOrigin(status, t);
  return origin === null ? fix : `${fix}. ${origin}`;
}

function gpsAccuracyText(status: GpsReceiverStatus, t: Translate, units: Units): string | null {
  if (status.kind !== 'fix' || status.accuracyM === null) return null;
  const value = units.altitude(status.accuracyM);
  return t(status.accuracyMeasured ? 'gps.accuracy.measured' : 'gps.accuracy.estimated', { value });
}

function accuracyOrigin(status: Extract<GpsReceiverStatus, { kind: 'fix' }>, t: Translate): string | null {
  const { port, hdop, accuracyM, accuracyMeasured } = status;
  // Without an accuracy there is nothing to explain, even if an HDOP is known.
  if (accuracyM === null) return null;
  if (accuracyMeasured) return t(parseGpsdPortId(port) ? 'gps.accuracy.fromGpsd' : 'gps.accuracy.fromReceiver');
  // One decimal: an HDOP of 0.94 reads "0.9".
  return hdop === null ? null : t('gps.accuracy.fromHdop', { hdop: hdop.toFixed(1) });
}
