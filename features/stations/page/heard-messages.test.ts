/*
 * Checks which packets heardMessages keeps, in what order and how it decodes them, and how
 * addresseeField pads a callsign.
 */
import { expect, test } from 'vitest';
import type { StoredPacket } from '../../../storage';
import { addresseeField, heardMessages } from './heard-messages';

/**
 * The time follows from the id, so a higher id is a newer packet: 7 is received at 7000.
 */
const logged = (id: number, raw: string) =>
  ({ id, raw, receivedAt: id * 1000, source: raw.slice(0, raw.indexOf('>')) }) as StoredPacket;

test('messages with others are listed once, the newest first, and none of ours or to itself', () => {
  const asked = logged(1, 'N2CALL-7>APRS::N3CALL   :Are you there?{1');
  // The first packet is in twice to show that ids are listed once. Packet 7 has a lower-case
  // addressee and UTF-8 bytes as single characters.
  const packets = [
    asked,
    logged(2, 'N2CALL-7>APRS::N1CALL   :To us{2'),
    logged(3, 'N2CALL-7>APRS::N2CALL-7 :To myself{3'),
    logged(4, 'N2CALL-7>APRS::N3CALL   :ack5'),
    logged(5, 'N2CALL-7>APRS::BLN1     :To all'),
    logged(6, 'N2CALL-7>APRS:>Not a message'),
    logged(7, 'N3CALL>APRS::n2call-7 :Gr\u00c3\u00bc\u00c3\u009fe{9'),
    logged(8, 'N3CALL>APRS::N2CALL   :To another SSID{9'),
    asked,
  ];
  expect(heardMessages(packets, 'N2CALL-7', 'N1CALL')).toEqual([
    { packetId: 7, at: 7000, from: 'N3CALL', to: 'N2CALL-7', text: 'Grüße' },
    { packetId: 1, at: 1000, from: 'N2CALL-7', to: 'N3CALL', text: 'Are you there?' },
  ]);
  expect(['N2CALL-7', 'NET-LONGER'].map(addresseeField)).toEqual([':N2CALL-7 :', ':NET-LONGER:']);
});
