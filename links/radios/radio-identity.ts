/*
 * Sorts a channel under a model id for counting, and keeps the facts that Bluetooth LE links
 * reveal when they open. A recognized name mostly decides, and otherwise the device's own numbers
 * do. The facts are held in memory by transport id: withLinkFacts wraps a stream and notes them,
 * and radioIdentity looks them up by the channel's id, so both must use the same id.
 */
import type { Channel, ChannelType } from '../channels/channel';
import { ListenerSet, type Unsubscribe } from '../listener-set';
import type { ByteStream } from '../streams/byte-stream';
import { usbAddress, usbHex } from '../streams/usb-devices';
import { offeredBy } from './benshi-link';
import { NAMED_MODEL_IDS, radioModelOfName } from './radio-models';

const RADIO_APRS_IS = 'aprs-is';
const RADIO_OTHER = 'other';
const RADIO_UNKNOWN = 'unknown';

/** Under what kind of radio something about a channel is counted. */
export interface RadioIdentity {
  readonly type: ChannelType;
  readonly model: string | null;
}

/** Every model id that isn't made of a device's own numbers. */
export const RADIO_MODEL_IDS: readonly string[] = [
  ...NAMED_MODEL_IDS,
  'lora-igate',
  'kiss-host',
  'audio',
  RADIO_APRS_IS,
  RADIO_OTHER,
  'other-kiss',
  'other-text',
  'other-listen',
  RADIO_UNKNOWN,
];

/** Devices that are known whatever they are called. */
const USB_MODELS = new Map([
  ['1209:0001', 'mobilinkd'],
  ['0c26:001d', 'kenwood-thd7x'],
  ['0c26:0030', 'kenwood-thd7x'],
]);

const HIGHEST_COMPANY_ID = 4095;

/** What a Bluetooth LE link told of itself when it opened. */
export interface LinkFacts {
  readonly service?: 'kiss' | 'text' | 'listen';
  /** The company in its advertisement. */
  readonly companyId?: number;
}

export function radioIdentity(channel: Channel, facts: LinkFacts = linkFactsFor(channel.id)): RadioIdentity {
  return { type: channel.type, model: modelOf(channel, facts) };
}

function modelOf(channel: Channel, facts: LinkFacts): string | null {
  switch (channel.type) {
    case 'ble':
      return bleModel(channel, facts);
    case 'bluetooth':
      return bluetoothModel(channel);
    case 'usb':
      return usbModel(channel);
    case 'network':
      return channel.tcpProtocol === 'text' ? 'lora-igate' : 'kiss-host';
    case 'audio':
      return 'audio';
    case 'aprs-is':
      return RADIO_APRS_IS;
    default:
      return null;
  }
}

/**
 * A known name wins, then the company and the service make up the id: company 0x4c with KISS gives
 * "co-004c-kiss". Facts from the open link go before those stored in the channel.
 */
function bleModel({ bleName, bleCompanyId, bleService }: Channel, facts: LinkFacts): string {
  const named = nameModel(bleName);
  if (isNamed(named)) return named;
  const companyId = facts.companyId ?? bleCompanyId;
  const isCompany = Number.isInteger(companyId) && companyId >= 0 && companyId <= HIGHEST_COMPANY_ID;
  const service = facts.service ?? bleService;
  // With neither a valid company nor a service, the answer stays "other", or "unknown" for a blank
  // name.
  if (!isCompany && service === '') return named;
  const base = isCompany ? `co-${usbHex(companyId)}` : RADIO_OTHER;
  return service === '' ? base : `${base}-${service}`;
}

function bluetoothModel({ btName, btAddress }: Channel): string {
  const named = nameModel(btName);
  if (isNamed(named)) return named;
  // Separators are dropped, so 00:11:22:33:44:55 becomes 001122334455. Its first byte has both low
  // bits clear, which gives "oui-001122"; a first byte of 02 has one set and falls back to the
  // name's result.
  const digits = btAddress.replace(/[^0-9a-f]/gi, '').toLowerCase();
  // Any other address was made up by the device and says nothing of its maker.
  const isMakersOwn = digits.length === 12 && (Number.parseInt(digits.slice(0, 2), 16) & 0b11) === 0;
  return isMakersOwn ? `oui-${digits.slice(0, 6)}` : named;
}

function usbModel({ usbVendorId: vendorId, usbProductId: productId, usbName }: Channel): string {
  // Without a vendor id even a telling name is not looked at.
  if (vendorId <= 0) return RADIO_UNKNOWN;
  const id = usbAddress({ vendorId, productId });
  // The table goes before the name, so a listed device keeps its model under any name.
  const known = USB_MODELS.get(id) ?? nameModel(usbName);
  return isNamed(known) ? known : `usb-${id}`;
}

function nameModel(name: string): string {
  return name.trim() === '' ? RADIO_UNKNOWN : (radioModelOfName(name) ?? RADIO_OTHER);
}

/**
 * nameModel answers with a placeholder rather than null, so callers need this check before they
 * trust its result.
 */
function isNamed(model: string): boolean {
  return model !== RADIO_OTHER && model !== RADIO_UNKNOWN;
}

const factsByLink = new Map<string, LinkFacts>();
const listeners = new ListenerSet<[transportId: string, facts: LinkFacts]>();

export function linkFactsFor(transportId: string): LinkFacts {
  return factsByLink.get(transportId) ?? {};
}

/** Adds to what is known; an absent fact changes nothing. */
export function noteLinkFacts(transportId: string, { service, companyId }: LinkFacts): void {
  const known = linkFactsFor(transportId);
  // A value that is given replaces the known one, and an undefined one can't erase it.
  const merged = { ...known, ...(service !== undefined && { service }), ...(companyId !== undefined && { companyId }) };
  // Repeated facts, as after each reconnect, end here without waking the listeners.
  if (merged.service === known.service && merged.companyId === known.companyId) return;
  factsByLink.set(transportId, merged);
  listeners.tell(transportId, merged);
}

export function subscribeLinkFacts(listener: (transportId: string, facts: LinkFacts) => void): Unsubscribe {
  return listeners.add(listener);
}

export function clearLinkFacts(): void {
  factsByLink.clear();
}

/** Notes what a Bluetooth LE link turns out to be whenever it opens. */
export function withLinkFacts(transportId: string, stream: ByteStream, companyOf: () => number | null): ByteStream {
  const note = (service?: LinkFacts['service']) => {
    // Asked at each note, not when the stream is wrapped, so a company learned while opening still
    // counts.
    const companyId = companyOf();
    noteLinkFacts(transportId, { ...(service && { service }), ...(companyId !== null && { companyId }) });
  };
  return {
    async open() {
      try {
        await stream.open();
      } catch (error) {
        // The company may be known though opening failed. The service is left out, and the error
        // goes on to the caller.
        note();
        throw error;
      }
      note(serviceOf(stream));
    },
    close: () => stream.close(),
    write: (bytes) => stream.write(bytes),
    onData: (listener) => stream.onData(listener),
    onClose: (listener) => stream.onClose(listener),
    ...offeredBy(stream),
  };
}

function serviceOf(stream: ByteStream): LinkFacts['service'] {
  // Receiving only takes precedence over any framing. A stream that tells neither gives undefined,
  // which leaves the known service as it was.
  if (stream.receiveOnly?.()) return 'listen';
  const framing = stream.framing?.();
  return framing === 'tnc2' ? 'text' : framing;
}
