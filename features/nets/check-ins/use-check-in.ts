/*
 * Holds the logic behind checking in to a net: the form, the progress of what was sent, and the
 * repeated questions to the site. Submitting sends the packet through the engine and hands a
 * record with its time to the caller. That record finds the stored message again among the
 * conversations, and the state of that message gives the delivery. A delivery then starts timed
 * look-ups, which stop asking once the site counts the station.
 */
import { useEffect, useRef, useState } from 'react';
import { MAX_MESSAGE_TEXT, utf8Length } from '../../../core';
import { useEngineValue, useLinkStatusValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import { trackEvent } from '../../../foundation/reports/analytics';
import { captureCrash } from '../../../foundation/reports/crash-reports';
import { timeOfDay } from '../../../foundation/time/timing';
import { netRoute } from '../../../messaging/relay-ids';
import { conversationRoute } from '../../../messaging/thread-routes';
import { type Message, netThreadId } from '../../../storage';
import { hapticTap } from '../../../ui';
import { useThreadMessages } from '../../threads/thread-messages';
import type { DirectoryNet, NetCheck, NetDoor } from '../nets-directory';
import {
  type CheckInPacket,
  checkInFailure,
  checkInGroup,
  checkInPacket,
  countedNow,
  roomGroup,
  sentCheckIn,
} from './check-in';
import { lastCheckInWords, rememberCheckInWords } from './kept-words';
import { useNetDraft } from './use-net-draft';

export interface SentCheckIn extends CheckInPacket {
  readonly at: number;
  /** The room that it went to. */
  readonly group: string | null;
}

/** The form of a check-in. */
export interface CheckInForm {
  readonly door: NetDoor;
  readonly chooseDoor: (door: NetDoor) => void;
  readonly words: string;
  readonly setWords: (words: string) => void;
  readonly packet: CheckInPacket;
  readonly bytesLeft: number;
  /** The only way that counts here. */
  readonly route: 'rf' | 'internet' | null;
  readonly lacksRadio: boolean;
  readonly blocked: boolean;
  readonly failed: boolean;
  readonly submit: () => Promise<void>;
}

/** Null for a net that this app can't check in to. */
export function useCheckInForm(
  net: DirectoryNet | null,
  slug: string,
  onSent: (sent: SentCheckIn) => void,
): CheckInForm | null {
  const t = useT();
  const send = useEngineValue((engine) => engine.send);
  const hasRadio = useLinkStatusValue(({ hasRfPath }) => hasRfPath);
  // A kept draft comes first, then the words of the last check-in, then the translated default.
  const [words, setWords] = useNetDraft(slug, () => lastCheckInWords(slug) ?? t('net.checkInDraft'));
  const [chosen, setChosen] = useState<string | null>(null);
  const [state, setState] = useState<'ready' | 'sending' | 'failed'>('ready');
  // A chosen door that the net no longer has falls back to its first one.
  const door = net?.doors.find(({ id }) => id === chosen) ?? net?.doors[0];
  if (!net || !door) return null;
  const packet = checkInPacket(door, words);
  // Counts UTF-8 bytes of the whole packet text, the door's own command included. An "é" takes
  // two. The result is negative for a text that is too long.
  const bytesLeft = MAX_MESSAGE_TEXT - utf8Length(packet.text);
  const route = netRoute(net.arrival);
  const lacksRadio = route === 'rf' && !hasRadio;
  // A missing radio blocks only nets that must be reached by radio.
  const blocked = state === 'sending' || bytesLeft < 0 || lacksRadio;

  async function submit() {
    // The door is tested again because a hoisted function doesn't keep the narrowing from the
    // return above.
    if (!door || blocked) return;
    hapticTap();
    setState('sending');
    // Taken before sending. sentCheckIn passes over messages created more than 5 seconds before
    // this time, so a slow send measured afterwards could lose its own message.
    const at = timeOfDay();
    try {
      await send(packet.to, packet.text, { held: { heldTo: route, slug } });
      trackEvent('nets', 'checkin');
      // Runs only after the send has succeeded, so a failed check-in doesn't replace the words of
      // the last one.
      rememberCheckInWords(slug, words);
      setState('ready');
      // Records the packet as it was sent, which later edits of the form don't touch.
      onSent({ ...packet, at, group: roomGroup(door) });
    } catch (error) {
      const { kind, report } = checkInFailure(error);
      setState('failed');
      noteApp('message', `check-in to net ${slug} not sent: ${kind}`);
      captureCrash(report, 'nonfatal', { where: 'nets.checkIn' });
    }
  }

  const chooseDoor = ({ id }: NetDoor) => setChosen(id);
  const failed = state === 'failed';
  return { door, chooseDoor, words, setWords, packet, bytesLeft, route, lacksRadio, blocked, failed, submit };
}

/** How far a check-in has come on the air. */
type CheckInDelivery = 'sent' | 'delivered' | null;

export interface CheckInProgress {
  readonly message: Message | null;
  readonly delivery: CheckInDelivery;
  /** Where it and the answers to it stand. */
  readonly messages: readonly Message[];
}

export function useCheckInProgress(sent: SentCheckIn | null): CheckInProgress {
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  // The fallbacks let the hooks below run in the same order before anything was sent.
  const { group = null, to = '' } = sent ?? {};
  const { id, to: ssid } = conversationRoute(to, groupSsids).params;
  // A door that isn't a room here may still post to a group, which is then read from the packet
  // itself.
  const postedTo = group ?? (sent && checkInGroup(sent));
  const posts = useThreadMessages(postedTo && netThreadId(postedTo));
  // For a room, the conversation with the server is read too, beside the posts of the room.
  const service = useThreadMessages(group && `service:${to}`);
  const direct = useThreadMessages(sent && group === null ? id : null);
  const messages = [
    // Outside of rooms whatever comes in is shown as an answer, which the posts of others are not.
    ...posts.filter(({ direction }) => group !== null || direction === 'out'),
    ...service,
    ...direct.filter(({ peer }) => ssid === undefined || peer === ssid),
  ];
  // Matches by text and time. If the same text was sent twice, the latest one counts.
  const message = sent && sentCheckIn(messages, sent.text, sent.at);
  // Any other state, and a message that isn't found, give null, which the look-ups take as not yet
  // on the air.
  const delivery = message?.state === 'acked' ? 'delivered' : message?.state === 'transmitted' ? 'sent' : null;
  return { message, delivery, messages };
}

/** The site hears of a check-in a moment after the net does. */
const LOOK_UP_AFTER_MS = [1500, 6000, 13_000, 24_000];

/** Asks the site a few times, until it counts the station. */
export function useCheckLookUps(delivery: CheckInDelivery, check: NetCheck | null, lookUp: () => Promise<void>): void {
  const latest = useRef({ check, lookUp });
  // Renewed on each render, so a timer set earlier reads the current check and function without
  // the effect starting over.
  latest.current = { check, lookUp };
  useEffect(() => {
    if (delivery === null) return;
    // The delays all count from the same moment, here 1.5, 6, 13 and 24 seconds after the delivery
    // changed. Going from "sent" to "delivered" clears what is left and starts all of them anew.
    const timers = LOOK_UP_AFTER_MS.map((delay) =>
      setTimeout(() => {
        const { check, lookUp } = latest.current;
        // Once the station counts, the timers that remain pass without asking.
        if (!countedNow(check, timeOfDay())) void lookUp();
      }, delay),
    );
    return () => timers.forEach(clearTimeout);
  }, [delivery]);
}
