/*
 * Holds what is typed on a packet's page and works out what it would send. usePacketEdit opens the
 * edit, merges changes into it and, for a saved packet, stores it after a pause; a new packet may
 * be filled once from a line of the log. usePacketChecks builds the payload from the form and
 * composes the packet around it, gathering the problems of both steps. useOwnPosition finds
 * coordinates for the station from its beacons or from what was heard.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { APP_TOCALL } from '../../config/app-tocall';
import { useEngine, useEngineValue, useStationsValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import type { LatLon } from '../../foundation/great-circle';
import { trackComposer } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import { usePendingEdit } from '../../ui';
import { fixedPosition } from '../beacon/beacon-profile';
import { buildPayload, type FormProblem } from './build-payload';
import { type ComposeIssue, type ComposeResult, composePacket, parsePathText } from './compose-packet';
import { fieldsToSave, openPacket, type PacketEdit, withLoggedLine } from './packet-edit';
import type { PayloadType } from './payload-form';
import type { SavedPacket } from './saved-packet';
import { useSavedPackets } from './use-saved-packets';

const SAVE_AFTER_MS = 500;

export interface PacketPage {
  readonly edit: PacketEdit;
  readonly change: (change: Partial<PacketEdit>) => void;
  /** Saves at once what would be saved in a moment. */
  readonly saveNow: () => void;
}

/** What stands on a packet's page. That of a saved packet is saved whenever the typing pauses. */
export function usePacketEdit(
  saved: SavedPacket | undefined,
  start: { readonly template: PayloadType; readonly loggedId: string },
  position: LatLon | null,
): PacketPage {
  const { config } = useEngine();
  const savedPackets = useSavedPackets();
  const [edit, setEdit] = useState(() => openPacket(saved, start.template, config, position));
  // Holds the latest edit outside the render, for callbacks that run later, such as the save timer
  // and the log fetch. It must change together with the state, which is why changes go through
  // show.
  const newest = useRef(edit);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Reads the ref and not the edit of this render, so that a delayed save writes the last thing
  // typed.
  const saving = usePendingEdit(() => {
    if (!saved) return;
    const fields = fieldsToSave(newest.current, config.callsign, timeOfDay());
    detached('composer.persist', savedPackets.change(saved.id, fields));
  });

  function show(next: PacketEdit) {
    newest.current = next;
    setEdit(next);
  }

  useLoggedLine(start.loggedId, (line) => {
    // Null means that the line could not be taken over; the page then stays as it is and the
    // caller is told so.
    const filled = withLoggedLine(newest.current, line, config);
    if (filled) show(filled);
    return filled !== null;
  });

  return {
    edit,
    change(change) {
      // Merging into the ref keeps both of two changes that come before the next render.
      show({ ...newest.current, ...change });
      if (!saved) return;
      saving.edited();
      // Each change starts the wait again, so the save comes 500 ms after the last one and not
      // after the first.
      clearTimeout(timer.current);
      timer.current = setTimeout(saving.leave, SAVE_AFTER_MS);
    },
    saveNow: saving.leave,
  };
}

/** Fetches the packet of the log that a new one starts from. */
function useLoggedLine(loggedId: string, fill: (line: string) => boolean): void {
  const packetFor = useEngineValue((engine) => engine.packetFor);
  const newestFill = useRef(fill);
  // Renewed on every render, so that a late answer fills the current page without the effect
  // having to depend on the function.
  newestFill.current = fill;
  const isFetched = useRef(false);
  useEffect(() => {
    // A window that has lost its station asks again afterwards, when other things have been typed.
    if (isFetched.current || !/^\d+$/.test(loggedId)) return;
    // Cleared by the cleanup, so an answer that arrives after unmounting or for an earlier id is
    // dropped. It then doesn't count as fetched, and the next run of the effect asks again.
    let wanted = true;
    const start = async () => {
      const packet = await packetFor(Number(loggedId));
      if (!wanted) return;
      // Set even if no packet was found, so that an empty answer is final too.
      isFetched.current = true;
      if (packet && newestFill.current(packet.raw)) trackComposer('from_packet', packet.type);
    };
    detached('composer.fromPacket', start());
    return () => {
      wanted = false;
    };
  }, [loggedId, packetFor]);
}

export interface PacketChecks extends ComposeResult {
  readonly problems: readonly FormProblem[];
  /** Without those that only repeat what the form's fields say themselves. */
  readonly shownIssues: readonly ComposeIssue[];
}

/** What would be sent, and what speaks against it. */
export function usePacketChecks({ from, path, form }: PacketEdit): PacketChecks {
  const stationCallsign = useEngineValue(({ config }) => config.callsign);
  // The time is taken when the form changes, not on every render, which keeps the payload steady
  // while only the sender or the path is edited.
  const { payload, problems } = useMemo(() => buildPayload(form, { now: timeOfDay() }), [form]);
  return useMemo(() => {
    const draft = { source: from ?? '', path: parsePathText(path), payload };
    const result = composePacket(draft, { stationCallsign, tocall: APP_TOCALL });
    // These two codes are hidden only while the form reports problems of its own. With a faultless
    // form they are shown, and the full list stays in issues either way.
    const isKnownToForm = ({ code }: ComposeIssue) => code === 'placeholder' || code === 'decode';
    const shownIssues = problems.length > 0 ? result.issues.filter((issue) => !isKnownToForm(issue)) : result.issues;
    return { ...result, problems, shownIssues };
  }, [from, path, payload, problems, stationCallsign]);
}

/** Where the station is: by its receiver, by what its beacons say, or by what was heard of it. */
export function useOwnPosition(): LatLon | null {
  const callsign = useEngineValue(({ config }) => config.callsign);
  const beaconed = useEngineValue(({ beacon, config }) => {
    const { lastLatitude: latitude, lastLongitude: longitude } =
      beacon.kind === 'running' ? beacon : { lastLatitude: null, lastLongitude: null };
    // Compared with null because 0 is a real coordinate, on the equator or the prime meridian.
    // Failing a complete pair from a running beacon, the first configured beacon with a fixed
    // position counts.
    if (latitude !== null && longitude !== null) return { latitude, longitude };
    return config.beacons.map(fixedPosition).find((position) => position !== null) ?? null;
  });
  const heard = useStationsValue(({ stations }) => {
    const { latitude = null, longitude = null } = stations.find((station) => station.callsign === callsign) ?? {};
    return latitude === null || longitude === null ? null : { latitude, longitude };
  });
  // What was heard is only the last resort, used when no beacon gives a position.
  return beaconed ?? heard;
}
