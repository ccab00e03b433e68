/*
 * Checks how the support file reads: the folding of repeated log lines, the clock line, the order
 * and wording of the sections, and the file name. The large test composes a file for three
 * channels and then one for a single channel, and builds what it expects of the second from pieces
 * of the first. Times and offsets are fixed, so results don't hang on when the tests run.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../config/app-config';
import { DEFAULT_VIEW_FILTER } from '../../engine/view-filter';
import { type Channel, defaultChannel } from '../../links/channels/channel';
import { linkRow } from '../../test/link-row';
import { foldRepeats } from './fold-repeats';
import { clockLine, composeLinkDiagnostics, composeSupportFile, linkDiagnosticsFileName } from './support-file';

/**
 * The second has to be a single digit, since the 0 before it is part of the text.
 */
const at = (second: number, text: string) => `2025-03-05 14:07:0${second}.000 ${text}`;

// Two equal lines stay, and three become one line with a note. Stamps don't count in the
// comparison, and lines without one leave the time in the note blank. For a repeated pair, the
// note gives the time at which its last round began: second 5, not 6.
test.each([
  [
    ['A', 'A', 'B'],
    ['A', 'A', 'B'],
  ],
  [
    ['A', 'A', 'A'],
    ['A', '  … the line above 2 more times, the last at '],
  ],
  [
    [at(1, 'A'), at(2, 'A'), at(3, 'A'), at(4, 'A'), 'B'],
    [at(1, 'A'), '  … the line above 3 more times, the last at 2025-03-05 14:07:04.000', 'B'],
  ],
  [
    [at(1, 'A'), at(2, 'B'), at(3, 'A'), at(4, 'B'), at(5, 'A'), at(6, 'B'), 'A'],
    [at(1, 'A'), at(2, 'B'), '  … the 2 lines above 2 more times, the last at 2025-03-05 14:07:05.000', 'A'],
  ],
  [
    ['A', 'B', 'A', 'B'],
    ['A', 'B', 'A', 'B'],
  ],
])('repeated lines of a log are folded: %j', (lines, folded) => expect(foldRepeats(lines)).toEqual(folded));

// The sign is turned round: -120 minutes is UTC+02:00, so 08:30 UTC reads 10:30. Passing the
// offset keeps the time zone of the test machine out of it.
test.each([
  [-120, 'UTC+02:00 (2025-03-05 10:30:00 when taken)'],
  [0, 'UTC+00:00 (2025-03-05 08:30:00 when taken)'],
  [210, 'UTC-03:30 (2025-03-05 05:00:00 when taken)'],
])('the file tells how its clock runs: %i minutes', (offset, words) =>
  expect(clockLine(Date.UTC(2025, 2, 5, 8, 30), offset)).toBe(`Times below: this device's own clock, ${words}`),
);

test('the channel that the user came from stands first, with what its link did', () => {
  // A channel that is switched off gets no link, which leads to the "Link: none" line below. The
  // silence of 61,400 ms is told as 61 s.
  const record = (channel: Channel, linkLog: readonly string[] = []) => {
    const link = channel.enabled ? linkRow({ id: channel.id, canTransmit: false, silenceMs: 61_400 }) : null;
    return { channel, link, linkLog, moduleLog: ['opened'] };
  };
  const tracker = defaultChannel('ble', { id: 'ch-1', name: 'Tracker' });
  const handheld = defaultChannel('ble', { id: 'ch-2', name: 'Handheld', enabled: true, bleName: 'TD-H9' });
  // The custom server waits for its return while a region's one is in use.
  const internet = defaultChannel('aprs-is', { isHost: 'euro.example', isCustomHost: 'club.example' });
  const station = {
    facts: { appVersion: '2.3.0', buildNumber: '41', platform: 'android', osVersion: 'android 34' },
    appLog: ['started'],
    settings: {
      config: { ...DEFAULT_CONFIG, channels: [tracker, handheld, internet], messageSendVia: ['ch-2', 'ch-9'] },
      language: 'de',
      lease: { kind: 'free' },
      batteryExempt: false,
      iosLocation: 'while-using',
      onWeb: false,
      onDesktop: false,
      gpsReceiver: null,
      databaseKey: null,
      featureFlags: '',
      serviceAlerts: '',
      viewFilter: DEFAULT_VIEW_FILTER,
    },
    now: Date.UTC(2025, 2, 5, 8, 30),
  } as const;
  const channels = [record(tracker), record(handheld, ['A', 'A', 'A']), record(internet)];
  const lines = composeSupportFile({ ...station, channels, fromChannelId: 'ch-2' }).split('\n');
  // Starts at the fourth line, because the clock line before it depends on the machine's time
  // zone.
  expect(lines.slice(3, 6)).toEqual([
    'App: 2.3.0 (build 41) on android android 34',
    'From: the Handheld channel',
    'Channels: 3',
  ]);
  // Handheld moves to the front as the channel the user came from; the other two keep the order
  // they were given in.
  expect(lines.filter((line) => line.startsWith('===='))).toEqual([
    '==== Handheld ====',
    '==== Tracker ====',
    '==== APRS-IS ====',
  ]);
  // Tracker and Handheld are of the same type, so Tracker, which now stands second, refers to the
  // module log above. The link log counts 3 lines although they are shown folded.
  const expected = [
    '  Station: no callsign, path WIDE1-1,WIDE2-1',
    '  Messages: route all, send via Handheld, ch-9 (no such channel), ids reply-ack, retry every 30 s up to 6 times, retry when heard ask',
    '  Battery optimisation: NOT exempt (Android may stop the app in the background)',
    '  Location access (iOS): While Using the App (a locked phone stops the beacon)',
    'TNC parameters: not sent to this device, transmit delay 300 ms (KISS TXDELAY 30)',
    'Transmit: no (receive only: nothing is written to this link)',
    'Last frame received: 61 s ago',
    'Link log, oldest first (3 lines, repeats folded):',
    'Module log: shared with the channel above of the same type.',
    'Link: none (the engine has not built one for this channel)',
    'Server: euro.example:14580',
  ];
  // Looks for whole lines at any place in the file. Comparing the missing ones with an empty array
  // makes a failure name them.
  expect(expected.filter((line) => !lines.includes(line))).toEqual([]);

  // A file about one channel holds the same, the channel before the station.
  const alone = composeLinkDiagnostics({ ...station, ...record(tracker) }).split('\n');
  // Runs up to the blank line before the first channel, so it takes in the app log as well as the
  // settings.
  const settings = lines.slice(lines.indexOf('Settings:'), lines.indexOf('==== Handheld ====') - 1);
  // Skips the heading and the blank line after it, and stops before the blank line ahead of the
  // next heading.
  const block = lines.slice(lines.indexOf('==== Tracker ====') + 2, lines.indexOf('==== APRS-IS ====') - 1);
  const moduleLog = ['Module log, oldest first (1 line):', 'opened'];
  // The last line of Tracker's block only refers to another channel's module log. Alone in its
  // file, the channel has to show the log itself, so that line is swapped for it.
  expect(alone).toEqual([
    'Quilvane: channel diagnostics',
    ...lines.slice(1, 4),
    '',
    ...block.slice(0, -1),
    ...moduleLog,
    '',
    ...settings,
  ]);
});

// The date is built from local parts, so the name comes out the same in any time zone. Month 2 is
// March, hence 03.
test('the file is named by the user’s own time', () =>
  expect(linkDiagnosticsFileName('support-ble', new Date(2025, 2, 5, 14, 7).getTime())).toBe(
    'quilvane-support-ble-20250305-1407.txt',
  ));
