import type { ServiceManifest } from '../manifest';
import { EMAIL2, NTSGTE, SMS, WLNK, WTSAPP } from './gateways';
import { ANSRVR, APRS_THURSDAY, APRSPH, CQSRVR, IRC, MAIL, QRX } from './groups-and-mailboxes';
import { APRS2SOTA, APSPOT, QUORVIK } from './on-the-air';
import { ALL_IN_ONE, JOKE, MPAD, REPEAT, WHOIS, WXBOT, WXNOW } from './weather-and-lookups';

export { ALL_IN_ONE };

/** The services that every station knows, in the order in which lists show them. */
export const BUILT_IN_SERVICES: readonly ServiceManifest[] = [
  APRS_THURSDAY,
  APRSPH,
  QUORVIK,
  ANSRVR,
  QRX,
  MAIL,
  IRC,
  SMS,
  WXBOT,
  WXNOW,
  WLNK,
  APSPOT,
  APRS2SOTA,
  EMAIL2,
  WTSAPP,
  NTSGTE,
  WHOIS,
  MPAD,
  REPEAT,
  ALL_IN_ONE,
  JOKE,
  CQSRVR,
];
