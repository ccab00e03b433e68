/*
 * Describes several APRS bots as plain data: whom to write to, which commands they take and which
 * inputs a command needs. A command pairs a `template` with `fields`, and each `{name}` in a
 * template is the `name` of one of its fields, so the two are renamed together. Fields that
 * several commands need are constants, with smaller pieces taken from `parts`; `answersIn` adds
 * that a reply is expected and how long it typically takes. The order of `fields` counts too,
 * since the command form puts its prefill into the first one.
 */
import { UTILITY_BOT } from '../../../foundation/build-settings';
import type { ServiceField, ServiceManifest } from '../manifest';
import {
  APRS_MESSAGING_PAGE,
  answersIn,
  CALLSIGN,
  DAYS,
  EMAIL,
  ONE_TO_TEN,
  SAMPLE_EMAIL,
  TOMORROW,
  VOLUNTEERS,
  WEEKDAYS,
} from './parts';

/**
 * Not required, so pressing the chosen chip again clears it, which is what the help calls choosing
 * none. The list starts with `tonight` and not `today`, so `DAYS` doesn't fit and it is put
 * together from `TOMORROW` and `WEEKDAYS`, nine options in the order in which they are shown.
 */
const WXBOT_WHEN: ServiceField = {
  name: 'when',
  label: 'When',
  type: 'select',
  help: 'Choose none for the next forecast period.',
  options: [{ value: 'tonight', label: 'Tonight' }, TOMORROW, ...WEEKDAYS],
};

/**
 * The label is what the user reads, the value what goes into the command: “Current conditions” is
 * sent as `current`. New wording belongs in the label; a changed value is a different request to
 * the bot.
 */
const WXBOT_WHAT: ServiceField = {
  name: 'what',
  label: 'What',
  type: 'select',
  help: 'Choose none for the short forecast.',
  options: [
    { value: 'full', label: 'Full' },
    { value: 'brief', label: 'Brief' },
    { value: 'current', label: 'Current conditions' },
    { value: 'metar', label: 'METAR' },
    { value: 'cwop', label: 'CWOP station' },
  ],
};

/**
 * The command for your own position begins with the word `wx`, the one for a place with the place
 * itself: `wx friday full` and `30040 friday full`. The place is required, since nothing else in
 * that message says where. At its longest, with `wednesday` and `current`, it takes 30 + 1 + 9 + 1
 * + 7 = 48 characters, within the 67 that APRS allows for a message text.
 */
export const WXBOT: ServiceManifest = {
  id: 'wxbot',
  name: 'WXBOT Weather',
  callsign: 'WXBOT',
  category: 'weather',
  description: 'A weather forecast by APRS message, for the position you have beaconed or for a place you name.',
  status: 'verified',
  website: 'https://sites.google.com/site/ki6wjp/wxbot',
  notes:
    'The United States only. Your own position needs a beacon first, else the answer is “Please send a position beacon so WxBOT can get your location”. A place that it doesn’t know is not refused but answered for your beaconed position, so check the town that the answer names.',
  commands: [
    {
      id: 'here',
      label: 'Forecast here',
      description: 'The forecast for the position that you have beaconed last.',
      template: 'wx {when} {what}',
      fields: [WXBOT_WHEN, WXBOT_WHAT],
      ...answersIn(60),
    },
    {
      id: 'location',
      label: 'Forecast for a place',
      description: 'The forecast for a city, zip code, grid square, callsign or airport code.',
      template: '{location} {when} {what}',
      fields: [
        {
          name: 'location',
          label: 'Place',
          type: 'location',
          required: true,
          placeholder: '30040',
          maxLength: 30,
        },
        WXBOT_WHEN,
        WXBOT_WHAT,
      ],
      ...answersIn(60),
    },
    {
      id: 'help',
      label: 'Help',
      description: 'The service explains its commands in six lines.',
      template: '?',
      fields: [],
      ...answersIn(60),
    },
  ],
};

/**
 * Not required, since an empty callsign stands for the user's own position. `CALLSIGN` is spread
 * last, so it would override a `pattern` written above it. The `maxLength` agrees with that
 * pattern: six characters, a dash and two digits make 6 + 1 + 2 = 9.
 */
const MPAD_STATION: ServiceField = {
  name: 'callsign',
  label: 'Callsign',
  type: 'callsign',
  placeholder: 'N0CALL-9',
  help: 'Leave it empty for your own position.',
  maxLength: 9,
  transform: 'upper',
  ...CALLSIGN,
};

/**
 * A copy without `help`, for the command that asks about another station: there the field is
 * required, and advice to leave it empty would mislead. Destructuring drops the property
 * altogether, where a spread could only overwrite it. Changes to the rest of `MPAD_STATION` carry
 * over.
 */
const { help: _, ...MPAD_OTHER_STATION } = MPAD_STATION;

export const MPAD: ServiceManifest = {
  id: 'mpad',
  name: 'MPAD Multi-Purpose Bot',
  callsign: 'MPAD',
  category: 'utility',
  description: 'Forecasts, METARs of airports, repeaters, satellite passes and station lookups from one bot.',
  status: 'verified',
  website: 'https://github.com/joergschultzelutter/mpad',
  author: 'DF1JSL',
  notes:
    'Commands about your position use your last beacon. The same question twice within an hour is ignored as a duplicate. US callsigns get imperial units. Forecast times are local; the times of satellites and the sun are UTC.',
  commands: [
    {
      id: 'forecast-here',
      label: 'Forecast here',
      description: 'The weather at the position that you have beaconed last.',
      template: '{when} {daytime}',
      fields: [
        {
          name: 'when',
          label: 'When',
          type: 'select',
          required: true,
          help: 'The name of today’s weekday means that day next week.',
          options: DAYS,
          default: 'today',
        },
        {
          name: 'daytime',
          label: 'Time of day',
          type: 'select',
          help: 'Choose none for the whole day.',
          options: [
            { value: 'morning', label: 'Morning' },
            { value: 'noon', label: 'Midday' },
            { value: 'evening', label: 'Evening' },
            { value: 'night', label: 'Night' },
          ],
        },
      ],
      ...answersIn(60),
    },
    {
      id: 'forecast-location',
      label: 'Forecast for a place',
      description: 'The weather at a place, a zip code or a grid square.',
      template: '{location} {when}',
      fields: [
        {
          name: 'location',
          label: 'Place',
          type: 'location',
          required: true,
          placeholder: 'Atlanta, GA',
          help: '“City, ST” or a zip code in the US, “City; DE” with a country code elsewhere, and a grid square as “grid JO41du”.',
          maxLength: 30,
        },
        { name: 'when', label: 'When', type: 'select', help: 'Choose none for today.', options: DAYS },
      ],
      ...answersIn(60),
    },
    {
      id: 'metar',
      label: 'METAR near a station',
      description: 'Aviation weather from the airport nearest to you or to another station.',
      template: 'metar {callsign}',
      fields: [MPAD_STATION],
      ...answersIn(60),
    },
    {
      id: 'metar-icao',
      label: 'METAR of an airport',
      description: 'Aviation weather of an airport, by its ICAO code.',
      template: 'icao {code}',
      fields: [
        {
          name: 'code',
          label: 'ICAO code',
          type: 'text',
          required: true,
          placeholder: 'KATL',
          maxLength: 4,
          transform: 'upper',
          pattern: '[A-Z]{4}',
          patternHelp: 'Four letters, like KATL.',
        },
      ],
      ...answersIn(60),
    },
    {
      id: 'repeater',
      label: 'Nearest repeater',
      description: 'The repeater nearest to the position that you have beaconed.',
      template: 'repeater {band} {mode}',
      fields: [
        {
          name: 'band',
          label: 'Band',
          type: 'select',
          help: 'Choose none for any band.',
          options: [
            { value: '2m', label: '2 m' },
            { value: '70cm', label: '70 cm' },
            { value: '23cm', label: '23 cm' },
            { value: '6m', label: '6 m' },
          ],
        },
        {
          name: 'mode',
          label: 'Mode',
          type: 'select',
          help: 'Choose none for any mode.',
          options: [
            { value: 'fm', label: 'FM' },
            { value: 'dmr', label: 'DMR' },
            { value: 'dstar', label: 'D-STAR' },
            { value: 'c4fm', label: 'C4FM' },
            { value: 'ysf', label: 'YSF' },
          ],
        },
      ],
      ...answersIn(60),
    },
    {
      id: 'satpass',
      label: 'Satellite pass',
      description: 'The next pass of a satellite over your position.',
      template: 'satpass {satellite}',
      fields: [
        {
          name: 'satellite',
          label: 'Satellite',
          type: 'text',
          required: true,
          placeholder: 'ISS',
          help: 'Write dashes for blanks.',
          maxLength: 20,
          transform: 'upper',
          pattern: '[A-Z0-9-]+',
          patternHelp: 'Letters, digits and dashes only.',
        },
      ],
      ...answersIn(60),
    },
    {
      id: 'riseset',
      label: 'Sun and moon',
      description: 'When sun and moon rise and set, in UTC.',
      template: 'riseset {callsign}',
      fields: [MPAD_STATION],
      ...answersIn(60),
    },
    {
      id: 'whereami',
      label: 'Where am I',
      description: 'Your own last position with grid square, coordinates, altitude and street address.',
      template: 'whereami',
      fields: [],
      ...answersIn(60),
    },
    {
      id: 'whereis',
      label: 'Where is a station',
      description: 'The last position of another station, with distance and bearing.',
      template: 'whereis {callsign}',
      fields: [{ ...MPAD_OTHER_STATION, required: true }],
      ...answersIn(60),
    },
    {
      id: 'posmsg',
      label: 'Email my position',
      description: 'Send your last position to an email address.',
      template: 'posmsg {email}',
      fields: [
        {
          name: 'email',
          label: 'Email address',
          type: 'email',
          required: true,
          placeholder: SAMPLE_EMAIL,
          maxLength: 60,
          transform: 'lower',
          pattern: '[a-z0-9_.+-]+@[a-z0-9-]+\\.[a-z0-9.-]+',
          patternHelp: 'A whole email address, like name@example.com.',
        },
      ],
      ...answersIn(60),
    },
  ],
};

/**
 * `REPEAT` and `WXNOW` share this field, so a new limit or wording reaches both. The placeholder
 * is only a sample: an untouched field stays empty, which asks for the nearest one. Taken as whole
 * values, 7 and 10 match `ONE_TO_TEN`, while 0, 05 and 11 don't.
 */
const UP_TO_TEN: ServiceField = {
  name: 'count',
  label: 'How many',
  type: 'number',
  placeholder: '1',
  help: 'Up to 10. Leave it empty for the nearest one.',
  maxLength: 2,
  ...ONE_TO_TEN,
};

/**
 * `n` is the keyword, and each of the three fields after it may stay empty. Three repeaters on 70
 * cm with DMR read `n 3 70cm +dmr`. The plus sign is part of the option's value, as the template
 * has none, so a new capability needs it written out. The bands differ from those of `MPAD`, with
 * 1.25 m and without 23 cm, which is why the two lists are separate.
 */
export const REPEAT: ServiceManifest = {
  id: 'repeat',
  name: 'REPEAT Repeater Finder',
  callsign: 'REPEAT',
  category: 'utility',
  description: 'The repeaters nearest to the position that you have beaconed last, by band and capability.',
  status: 'verified',
  website: 'https://github.com/hemna/aprsd-repeat-plugins',
  author: 'WB4BOR',
  notes:
    'Your position comes from your last beacon, as an outside position service saw it: beacon first. An answer that it is unable to find your location means that the service never heard you. Each repeater comes as a message of its own, with callsign, frequency, offset, tone, distance and direction.',
  commands: [
    {
      id: 'nearest',
      label: 'Nearest repeaters',
      description: 'Find the repeaters nearest to you.',
      template: 'n {count} {band} {filter}',
      fields: [
        UP_TO_TEN,
        {
          name: 'band',
          label: 'Band',
          type: 'select',
          help: 'Leave empty for 2 m, the default.',
          options: [
            { value: '2m', label: '2 m' },
            { value: '70cm', label: '70 cm' },
            { value: '6m', label: '6 m' },
            { value: '1.25m', label: '1.25 m' },
          ],
        },
        {
          name: 'filter',
          label: 'Capability',
          type: 'select',
          help: 'Leave empty for any repeater.',
          options: [
            { value: '+echo', label: 'EchoLink' },
            { value: '+dmr', label: 'DMR' },
            { value: '+dstar', label: 'D-STAR' },
          ],
        },
      ],
      ...answersIn(30),
    },
    {
      id: 'ping',
      label: 'Ping',
      description: 'Ask whether the bot is alive. It answers with the time of its server.',
      template: 'ping',
      fields: [],
      ...answersIn(30),
    },
  ],
};

/**
 * A count weighs double here compared with `REPEAT`: by the notes each station sends two messages,
 * so 3 stations make 6 and the limit of 10 makes 20. The ids `nearest` and `ping` occur in
 * `REPEAT` as well, so a command id identifies a command only together with the `id` of its
 * service.
 */
export const WXNOW: ServiceManifest = {
  id: 'wxnow',
  name: 'WXNOW Current Conditions',
  callsign: 'WXNOW',
  category: 'weather',
  description:
    'Live readings from the weather stations nearest to you: temperature, humidity, pressure, wind and rain.',
  status: 'verified',
  website: 'https://github.com/hemna/aprsd-wxnow-plugin',
  author: 'WB4BOR',
  notes:
    'Your position comes from your last beacon, as an outside position service saw it: beacon first. Every station answers as two messages: the readings, then wind and rain.',
  commands: [
    {
      id: 'nearest',
      label: 'Weather near me',
      description: 'The current conditions at the nearest stations.',
      template: 'n {count}',
      fields: [UP_TO_TEN],
      ...answersIn(30),
    },
    {
      id: 'ping',
      label: 'Ping',
      description: 'Ask whether the bot is alive. It answers with the time of its server.',
      template: 'ping',
      fields: [],
      ...answersIn(30),
    },
  ],
};

/**
 * With no fields, the template is the whole message, and the command form shows a note in place of
 * inputs. `id` and `template` are the same word in these commands but have separate jobs: only the
 * template is the text for the bot, as `metar-icao` with its `icao {code}` shows in `MPAD`.
 */
export const JOKE: ServiceManifest = {
  id: 'joke',
  name: 'JOKE',
  callsign: 'JOKE',
  category: 'game',
  description: 'A joke, sent to your radio.',
  status: 'verified',
  website: APRS_MESSAGING_PAGE,
  notes: 'Longer jokes arrive as two or three messages that break in the middle of a sentence. Read them in order.',
  commands: [
    {
      id: 'joke',
      label: 'Tell me a joke',
      description: 'A random joke.',
      template: 'joke',
      fields: [],
      ...answersIn(30),
    },
    {
      id: 'dadjoke',
      label: 'Tell me a dad joke',
      description: 'Of the kind that only its teller laughs about.',
      template: 'dadjoke',
      fields: [],
      ...answersIn(30),
    },
    {
      id: 'borat',
      label: 'Quote Borat',
      description: 'A quote of the film character.',
      template: 'borat',
      fields: [],
      ...answersIn(30),
    },
  ],
};

/**
 * Several commands of `ALL_IN_ONE` hold this same object, so an edit reaches them all; to change
 * one alone, spread it into a new object, as `satfreq` does with `SATELLITE`. Unlike
 * `MPAD_STATION` it is required, because these commands ask about a station that has to be named.
 */
const LOOKED_UP_STATION: ServiceField = {
  name: 'callsign',
  label: 'Callsign',
  type: 'callsign',
  required: true,
  placeholder: 'N0CALL-9',
  maxLength: 9,
  transform: 'upper',
  ...CALLSIGN,
};

/**
 * Small letters here, where the satellite field of `MPAD` takes capitals, so the two can't share
 * one: `iss` matches this pattern and `ISS` doesn't. A blank doesn't match either; parts of a name
 * are joined with dashes, as in `noaa-19`.
 */
const SATELLITE: ServiceField = {
  name: 'satellite',
  label: 'Satellite',
  type: 'text',
  required: true,
  placeholder: 'iss',
  maxLength: 20,
  transform: 'lower',
  pattern: '[a-z0-9-]+',
  patternHelp: 'Letters, digits and dashes only.',
};

/**
 * `||` and not `??`, so that an empty `UTILITY_BOT` falls back to `N0CALL-10` too. The first
 * template is a bare `{when}`, so that field is required and preset, or the message could be
 * empty. `satfreq` sets its placeholder after spreading `SATELLITE`; the other way round, the
 * spread would put `iss` back. The notes tell users to read “Unknown command” by whether the
 * command is listed here, so adding or removing a command also changes what that advice means.
 */
export const ALL_IN_ONE: ServiceManifest = {
  id: 'allinone',
  name: 'All-in-One Bot',
  callsign: UTILITY_BOT || 'N0CALL-10',
  category: 'utility',
  description: 'Weather, sun and moon times, satellite passes and station lookups from one bot.',
  status: 'verified',
  website: APRS_MESSAGING_PAGE,
  author: VOLUNTEERS,
  notes:
    'The bot lists some commands that it doesn’t have, and answers them with the same “Unknown command” as when it can’t find your position. So after a command that isn’t listed here, that answer means that there is no such command; after one that is, beacon from this very callsign and SSID and try again. Leave 30 to 60 seconds between requests.',
  commands: [
    {
      id: 'forecast',
      label: 'Forecast here',
      description: 'The weather at the position that you have beaconed last.',
      template: '{when}',
      fields: [
        {
          name: 'when',
          label: 'When',
          type: 'select',
          required: true,
          options: [{ value: 'today', label: 'Today' }, TOMORROW],
          default: 'today',
        },
      ],
      ...answersIn(60),
    },
    {
      id: 'forecast-location',
      label: 'Forecast for a place',
      description: 'The weather at a city or a US zip code.',
      template: '{location} {day}',
      fields: [
        {
          name: 'location',
          label: 'Place',
          type: 'location',
          required: true,
          placeholder: 'new york',
          maxLength: 30,
        },
        { name: 'day', label: 'When', type: 'select', help: 'Choose none for today.', options: DAYS },
      ],
      ...answersIn(60),
    },
    {
      id: 'riseset',
      label: 'Sun and moon',
      description: 'When sun and moon rise and set at your position.',
      template: 'riseset',
      fields: [],
      ...answersIn(60),
    },
    {
      id: 'satpass',
      label: 'Satellite pass',
      description: 'The next pass of a satellite.',
      template: 'satpass {satellite}',
      fields: [SATELLITE],
      ...answersIn(60),
    },
    {
      id: 'satfreq',
      label: 'Satellite frequencies',
      description: 'The uplink and downlink frequencies of a satellite.',
      template: 'satfreq {satellite}',
      fields: [{ ...SATELLITE, placeholder: 'noaa-19' }],
      ...answersIn(60),
    },
    {
      id: 'whereami',
      label: 'Where am I',
      description: 'Your own last position.',
      template: 'whereami',
      fields: [],
      ...answersIn(60),
    },
    {
      id: 'whereis',
      label: 'Where is a station',
      description: 'The last position of another station.',
      template: 'whereis {callsign}',
      fields: [LOOKED_UP_STATION],
      ...answersIn(60),
    },
    {
      id: 'distance',
      label: 'How far is a station',
      description: 'The distance of a station from the position that you have beaconed.',
      template: 'distance {callsign}',
      fields: [LOOKED_UP_STATION],
      ...answersIn(60),
    },
    {
      id: 'bearing',
      label: 'Where to point',
      description: 'In which direction a station is.',
      template: 'bearing {callsign}',
      fields: [LOOKED_UP_STATION],
      ...answersIn(60),
    },
    {
      id: 'track',
      label: 'Track a station',
      description: 'The recent positions of a station.',
      template: 'track {callsign}',
      fields: [LOOKED_UP_STATION],
      ...answersIn(60),
    },
    {
      id: 'posmsg',
      label: 'Email my position',
      description: 'Send your position to an email address, with a link to a map.',
      template: 'posmsg {email}',
      fields: [
        {
          name: 'email',
          label: 'Email address',
          type: 'email',
          required: true,
          placeholder: SAMPLE_EMAIL,
          maxLength: 45,
          transform: 'lower',
          ...EMAIL,
        },
      ],
      ...answersIn(60),
    },
  ],
};

/**
 * Doesn't spread `CALLSIGN`, because that pattern allows an SSID. Here `N0CALL` matches as a whole
 * and `N0CALL-7` fails at the dash, with `patternHelp` to tell the user why.
 */
const LICENCE: ServiceField = {
  name: 'callsign',
  label: 'Callsign',
  type: 'callsign',
  required: true,
  placeholder: 'N0CALL',
  maxLength: 9,
  transform: 'upper',
  pattern: '[A-Z0-9]{1,6}',
  patternHelp: 'Enter a callsign with no SSID — WHO-IS looks up the licence, not the station.',
};

/**
 * The letter `f` in front tells the two commands apart: `N0CALL` alone asks for the short answer,
 * `f N0CALL` for the full one. `WHO-IS` itself would not match the `CALLSIGN` pattern, which wants
 * one or two digits after the dash, so that pattern suits what users type and not the addressee of
 * a service.
 */
export const WHOIS: ServiceManifest = {
  id: 'whois',
  name: 'WHO-IS Callsign Lookup',
  callsign: 'WHO-IS',
  category: 'utility',
  description: 'Look up the name and the location of a callsign’s licence holder from your radio.',
  status: 'verified',
  website: APRS_MESSAGING_PAGE,
  notes:
    'The answers come from an outside database of callsigns. Ask without an SSID, since it looks up the licence and not the station. Capitals and small letters are the same to it. Where an IGate can’t carry the SSID of WHO-IS, which is no number, the same service also answers as WHO-15.',
  commands: [
    {
      id: 'lookup',
      label: 'Look up',
      description: 'One line: the class of the licence and the general location.',
      template: '{callsign}',
      fields: [LICENCE],
      ...answersIn(60),
    },
    {
      id: 'full',
      label: 'Look up in full',
      description: 'Several lines with name and address. This takes more airtime.',
      template: 'f {callsign}',
      fields: [LICENCE],
      ...answersIn(60),
    },
  ],
};
