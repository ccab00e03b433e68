import type { ServiceCommand, ServiceField } from '../manifest';

// What the descriptions of several services share.

/** For services that have no page of their own: the page of APRS that tells about messages and who answers them. */
export const APRS_MESSAGING_PAGE = 'http://www.aprs.org/aprs-messaging.html';

export const VOLUNTEERS = 'Volunteer radio amateurs';

type Answers = Pick<ServiceCommand, 'expectsReply' | 'typicalReplySeconds'>;

export const ANSWERS: Answers = { expectsReply: true };

export function answersIn(typicalReplySeconds: number): Answers {
  return { expectsReply: true, typicalReplySeconds };
}

type FieldPattern = Pick<ServiceField, 'pattern' | 'patternHelp'>;

export const CALLSIGN: FieldPattern = {
  pattern: '[A-Z0-9]{1,6}(?:-\\d{1,2})?',
  patternHelp: 'A callsign, with or without an SSID, like N0CALL-7.',
};

export const ONE_TO_TEN: FieldPattern = { pattern: '[1-9]|10', patternHelp: 'A number from 1 to 10.' };

export const EMAIL: FieldPattern = {
  pattern: '[^@\\s]+@[^@\\s]+\\.[^@\\s]+',
  patternHelp: 'A whole email address, like name@example.com.',
};

export const SAMPLE_EMAIL = 'name@example.com';

type Options = NonNullable<ServiceField['options']>;

/** Options that read like what is sent for them. */
export function plainOptions(...values: readonly string[]): Options {
  return values.map((value) => ({ value, label: value }));
}

export const TOMORROW = { value: 'tomorrow', label: 'Tomorrow' } as const;

export const WEEKDAYS: Options = [
  { value: 'monday', label: 'Monday' },
  { value: 'tuesday', label: 'Tuesday' },
  { value: 'wednesday', label: 'Wednesday' },
  { value: 'thursday', label: 'Thursday' },
  { value: 'friday', label: 'Friday' },
  { value: 'saturday', label: 'Saturday' },
  { value: 'sunday', label: 'Sunday' },
];

export const DAYS: Options = [{ value: 'today', label: 'Today' }, TOMORROW, ...WEEKDAYS];
