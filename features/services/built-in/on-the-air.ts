/*
 * Describes three on-air services as plain data, from which other code builds the forms and the
 * messages. Each placeholder in a template is filled by the field of the same name, so the two
 * must be renamed together. Fields needed by several commands are constants, which a command may
 * spread and then override. The order of the values in a template is the order in which the
 * service reads them. Command ids are looked up by name elsewhere, so renaming one breaks its
 * callers.
 */
import { ON_THE_AIR_SITE } from '../../../foundation/build-settings';
import type { ServiceField, ServiceManifest } from '../manifest';
import { ANSWERS, APRS_MESSAGING_PAGE, answersIn, CALLSIGN, ONE_TO_TEN, plainOptions } from './parts';

/**
 * The pattern insists on the T but leaves the dashes, colons, seconds and zone optional, so
 * "20260820T1830Z" fits as well as the placeholder. The longest form, such as
 * "2026-08-20T18:30:00+02:00", has exactly the 25 characters allowed. Planning and cancelling both
 * spread this field and add their own help, which keeps the accepted forms the same for both; a
 * plan is cancelled by its exact start time.
 */
const START_TIME: ServiceField = {
  name: 'time',
  label: 'Start time',
  type: 'text',
  required: true,
  placeholder: '2026-08-20T18:30Z',
  maxLength: 25,
  pattern: '\\d{4}-?\\d{2}-?\\d{2}T\\d{2}:?\\d{2}(?::?\\d{2})?(?:Z|[+-]\\d{2}:?\\d{2})?',
  patternHelp: 'Date and time with a T between them, like 2026-08-20T18:30Z.',
};

/**
 * For commands that can't do without a callsign: calling a host and confirming a contact. The
 * shared callsign rules are spread last, so they win over a property of the same name above them.
 * Host info and the message to everyone define their own field instead, as the callsign isn't
 * marked as required there.
 */
const OP_CALLSIGN: ServiceField = {
  name: 'callsign',
  label: 'Callsign',
  type: 'callsign',
  required: true,
  maxLength: 9,
  transform: 'upper',
  ...CALLSIGN,
};

/**
 * The website is spread in conditionally, so without a configured site the property is absent
 * rather than falsy. Three commands have a second, machine form with an exclamation mark, and a
 * text in that form still counts as the same command. Hosting, confirming and the ping are marked
 * as needing RF. The host field of BLAST allows 10 characters, enough for "@" before a callsign of
 * nine such as "N0CALL-12". Mind the length when raising a limit: HOST with a full location takes
 * 5 + 55 = 60 of the 67 characters in an APRS message.
 */
export const QUORVIK: ServiceManifest = {
  id: 'quorvik',
  name: 'Quorvik',
  callsign: 'OTA',
  category: 'game',
  description:
    'Go on the air from anywhere and work the chasers who call in over APRS. Contacts appear live on the map of the programme.',
  status: 'verified',
  ...(ON_THE_AIR_SITE && { website: ON_THE_AIR_SITE }),
  notes:
    'Send HOST to start an op, then beacon. An op runs for up to 2 hours, and STAY adds 30 minutes. Commands can be written in capitals or small letters, and each callsign can only send so many in a while.',
  silenceHint:
    'The bot limits how often a callsign can send, and may have taken a command without answering it. Leave a couple of minutes between commands.',
  commands: [
    {
      id: 'host',
      label: 'Host an op',
      description: 'Start hosting an op.',
      template: 'HOST {location}',
      requiresRf: true,
      fields: [
        {
          name: 'location',
          label: 'Where you are',
          type: 'text',
          help: 'Any comment, sent with HOST. Chasers see it in the spot.',
          maxLength: 55,
        },
      ],
      ...answersIn(60),
    },
    {
      id: 'call',
      label: 'Call a host',
      description: 'Start a contact with a host who is on the air.',
      template: '@{callsign} {message}',
      fields: [OP_CALLSIGN, { name: 'message', label: 'Message', type: 'text', maxLength: 40 }],
      ...answersIn(60),
    },
    {
      id: 'info',
      label: 'Host info',
      description: 'Details of a host who is on the air.',
      template: 'INFO {callsign}',
      machineTemplate: 'INFO! {callsign}',
      fields: [{ name: 'callsign', label: 'Callsign', type: 'callsign', placeholder: 'N0CALL-7' }],
      ...answersIn(60),
    },
    {
      id: 'cq',
      label: 'Chase an op',
      description: 'List the hosts who are on the air now.',
      template: 'CQ',
      machineTemplate: 'CQ!',
      fields: [],
      ...answersIn(60),
    },
    {
      id: 'qsl',
      label: 'Confirm a contact',
      description: 'Confirm the contact with a chaser and log it.',
      template: 'QSL {callsign} {message}',
      requiresRf: true,
      fields: [
        OP_CALLSIGN,
        {
          name: 'message',
          label: 'Message',
          type: 'text',
          help: 'Not needed. The chaser receives it after “DE”, your callsign and “QSL”.',
          maxLength: 45,
        },
      ],
      ...ANSWERS,
    },
    {
      id: 'stay',
      label: 'Extend my op',
      description: 'Add 30 minutes to your op, up to the maximum of 2 hours.',
      template: 'STAY',
      fields: [],
      ...ANSWERS,
    },
    {
      id: 'time',
      label: 'Time remaining',
      description: 'How much time your op has left.',
      template: 'TIME',
      machineTemplate: 'TIME!',
      fields: [],
      ...ANSWERS,
    },
    {
      id: 'done',
      label: 'End my op',
      description: 'End your op.',
      template: 'DONE',
      fields: [],
      ...ANSWERS,
    },
    {
      id: 'ping',
      label: 'Ping',
      description: 'Check the way of your messages to the bot, and whether it is RF.',
      template: 'PING',
      requiresRf: true,
      fields: [],
      ...answersIn(60),
    },
    {
      id: 'help',
      label: 'Help',
      description: 'The bot names the three commands to start with.',
      template: 'HELP',
      fields: [],
      ...answersIn(60),
    },
    {
      id: 'blast',
      label: 'Message everyone on the op',
      description: 'One message to every station on an op. You can only do this rarely.',
      template: 'BLAST {callsign} {message}',
      fields: [
        {
          name: 'callsign',
          label: 'Host',
          type: 'callsign',
          placeholder: 'N0CALL-7',
          help: 'Leave it empty when you are the host. A chaser names the host, with or without @.',
          maxLength: 10,
          transform: 'upper',
        },
        { name: 'message', label: 'Message', type: 'text', required: true, maxLength: 40 },
      ],
      ...answersIn(60),
    },
    {
      id: 'plan',
      label: 'Plan an op',
      description: 'Announce a future op on the site of the programme.',
      template: 'PLAN {time} {description}',
      fields: [
        {
          ...START_TIME,
          help: 'In the future, within 7 days, and 2 hours clear of your other plans.',
        },
        { name: 'description', label: 'Description', type: 'text', maxLength: 40 },
      ],
      ...answersIn(60),
    },
    {
      id: 'unplan',
      label: 'Cancel a plan',
      description: 'Cancel a planned op by its exact start time.',
      template: 'UNPLAN {time}',
      fields: [{ ...START_TIME, help: 'It must match the plan to the minute.' }],
      ...answersIn(60),
    },
  ],
};

/**
 * Shared by all the APSPOT commands, so a new programme appears in each of them. SiOTA is written
 * out because the value sent differs from the label in its capitals. The default has to be one of
 * the option values; it is what makes "spots" without any input go out as "spots POTA".
 */
const PROGRAMME: ServiceField = {
  name: 'activity',
  label: 'Programme',
  type: 'select',
  required: true,
  options: [...plainOptions('POTA', 'SOTA', 'WWFF'), { value: 'SIOTA', label: 'SiOTA' }],
  default: 'POTA',
};

/**
 * Capitals are applied for the user, so "us-2178" is sent as "US-2178". There is no pattern, since
 * the references differ in form: "US-2178" has one hyphen, while the SOTA command, which spreads
 * this field with its own placeholder and help, expects the likes of "W4G/HC-001".
 */
const REFERENCE: ServiceField = {
  name: 'reference',
  label: 'Reference',
  type: 'text',
  required: true,
  placeholder: 'US-2178',
  maxLength: 12,
  transform: 'upper',
};

/**
 * The pattern describes one to three digits, then optionally a point with one to four more. So
 * "7", "14.285" and "145.5" fit, while "1296.2" as a whole doesn't, having four digits before the
 * point. Both spot commands share it, so a change here affects both services.
 */
const FREQUENCY: ServiceField = {
  name: 'frequency',
  label: 'Frequency',
  type: 'frequency',
  required: true,
  placeholder: '14.285',
  help: 'In MHz.',
  maxLength: 10,
  pattern: '\\d{1,3}(?:\\.\\d{1,4})?',
  patternHelp: 'Enter a frequency in MHz, for example 14.285.',
};

/**
 * In a spot, every field is required, because the values are told apart only by their order and
 * the spaces between them; a gap would move the later ones forward. The defaults for programme,
 * mode and comment leave just the reference and frequency to enter. In the list of recent spots,
 * mode and count may be missing: POTA with a count of 5 and no mode gives "spots POTA 5". Only the
 * spot turns off the request for an ack. Keep the notes in mind when changing how it is sent, as a
 * repeat posts a second spot.
 */
export const APSPOT: ServiceManifest = {
  id: 'apspot',
  name: 'APSPOT',
  callsign: 'APSPOT',
  category: 'activation',
  description:
    'Spot yourself to SOTA, POTA, WWFF and SiOTA through one APRS address, where there is no mobile coverage.',
  status: 'verified',
  website: APRS_MESSAGING_PAGE,
  notes:
    'You must be registered where the spot goes, or that part is dropped silently: POTA spots go to the POTA spotting site and to ParksnPeaks, the others to ParksnPeaks. Every spot needs a comment. FT8 and FT4 go as DATA with the mode in the comment; anything else is answered with a connection error. One spot a minute. APTEST in the comment tests without posting. The service doesn’t remove duplicates, so a repeat posts a second spot.',
  commands: [
    {
      id: 'spot',
      label: 'Post a spot',
      description: 'Tell chasers where you are and on which frequency.',
      template: '! {activity} {reference} {frequency} {mode} {comment}',
      fields: [
        PROGRAMME,
        REFERENCE,
        FREQUENCY,
        {
          name: 'mode',
          label: 'Mode',
          type: 'select',
          required: true,
          options: [...plainOptions('SSB', 'CW', 'FM', 'AM'), { value: 'DATA', label: 'Data (FT8, FT4, RTTY)' }],
          default: 'SSB',
        },
        {
          name: 'comment',
          label: 'Comment',
          type: 'text',
          required: true,
          placeholder: 'CQ POTA',
          help: 'QRT takes the spot down, and APTEST tests without posting.',
          maxLength: 40,
          default: 'CQ',
        },
      ],
      requestAck: false,
      ...answersIn(120),
    },
    {
      id: 'spots',
      label: 'Recent spots',
      description: 'The latest spots of a programme, newest first.',
      template: 'spots {activity} {mode} {count}',
      fields: [
        PROGRAMME,
        {
          name: 'mode',
          label: 'Mode',
          type: 'select',
          help: 'Choose none for every mode.',
          options: plainOptions('SSB', 'CW', 'FM', 'FT8'),
        },
        {
          name: 'count',
          label: 'How many',
          type: 'select',
          help: 'Each spot is one message back. Choose none for 3.',
          options: plainOptions('1', '3', '5'),
        },
      ],
      ...answersIn(120),
    },
    {
      id: 'usage',
      label: 'How to spot',
      description: 'The service explains how to spot for a programme.',
      template: 'usage {activity}',
      fields: [PROGRAMME],
      ...answersIn(120),
    },
  ],
};

/**
 * The spot starts with the reference, without a command word, and its optional callsign and
 * comment come last, so leaving them out gives "W4G/HC-001 14.285 SSB". The callsign has its own
 * pattern because it may carry a suffix: up to six letters or digits, then an optional SSID, then
 * an optional slash with one to three characters, as in "N0CALL/P". In the list command the count
 * follows the slash directly, and the default turns an untouched form into "/spots/5". Two
 * characters are enough there for the upper limit of 10.
 */
export const APRS2SOTA: ServiceManifest = {
  id: 'aprs2sota',
  name: 'APRS2SOTA',
  callsign: 'SOTA',
  category: 'activation',
  description: 'Posts SOTA spots to SOTAwatch over APRS. Your callsign must be registered with the gateway first.',
  status: 'verified',
  website: 'https://www.sotaspots.co.uk/Aprs2Sota_Info.php',
  author: 'MM0FMF',
  notes:
    'You register by email to the operator of the gateway, whose address is on its web site. Spotting the same summit again within ten minutes is answered as a duplicate. Five requests in five minutes. QRT or TEST in the comment marks the spot so.',
  commands: [
    {
      id: 'spot',
      label: 'Post a spot',
      description: 'Post a SOTA spot.',
      template: '{reference} {frequency} {mode} {callsign} {comment}',
      fields: [
        {
          ...REFERENCE,
          placeholder: 'W4G/HC-001',
          help: 'The reference of the summit, with its association and region.',
        },
        FREQUENCY,
        {
          name: 'mode',
          label: 'Mode',
          type: 'select',
          required: true,
          options: [
            ...plainOptions('SSB', 'CW', 'FM', 'AM'),
            { value: 'DATA', label: 'Data' },
            { value: 'DV', label: 'DV' },
            { value: 'OTHER', label: 'Other' },
          ],
          default: 'SSB',
        },
        {
          name: 'callsign',
          label: 'Callsign',
          type: 'callsign',
          placeholder: 'N0CALL/P',
          help: 'Leave it empty to be spotted under your own callsign, without /P.',
          maxLength: 12,
          transform: 'upper',
          pattern: '[A-Z0-9]{1,6}(?:-\\d{1,2})?(?:/[A-Z0-9]{1,3})?',
          patternHelp: 'A callsign, which may end like N0CALL/P.',
        },
        { name: 'comment', label: 'Comment', type: 'text', maxLength: 25 },
      ],
      requestAck: false,
      ...ANSWERS,
    },
    {
      id: 'spots',
      label: 'Recent spots',
      description: 'The latest SOTA spots.',
      template: '/spots/{count}',
      fields: [
        {
          name: 'count',
          label: 'How many',
          type: 'number',
          placeholder: '5',
          maxLength: 2,
          default: '5',
          ...ONE_TO_TEN,
        },
      ],
      ...ANSWERS,
    },
    {
      id: 'alerts',
      label: 'Announced activations',
      description: 'Activations that were announced in advance.',
      template: '/alerts',
      fields: [],
      ...ANSWERS,
    },
    {
      id: 'help',
      label: 'Help',
      description: 'The gateway lists its commands.',
      template: '/help',
      fields: [],
      ...ANSWERS,
    },
  ],
};
