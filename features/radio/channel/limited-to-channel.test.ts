/*
 * Checks limitedToChannel against one configuration with two channels, asking for each in turn
 * what would stop without it.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CONFIG } from '../../../config/app-config';
import { DEFAULT_KISS_SERVER } from '../../../config/kiss-server-settings';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import { t } from '../../../foundation/locale/language';
import { defaultChannel } from '../../../links/channels/channel';
import { limitedToChannel } from './limited-to-channel';

test('what stops with a channel is what names no other one that is left', () => {
  const group = { enabled: true, receiveVia: [], sendVia: [], offAt: null };
  const config = {
    ...DEFAULT_CONFIG,
    channels: ['ch-1', 'ch-2'].map((id) => ({ ...defaultChannel('network'), id })),
    messageSendVia: ['ch-1'],
    messageGroups: [
      { ...group, name: 'CQ', sendVia: ['ch-1', 'ch-2'] },
      { ...group, name: 'WX', sendVia: ['removed before', 'ch-1'] },
      { ...group, name: 'NET', receiveVia: ['ch-1'] },
      { ...group, name: 'ALL' },
    ],
    kissServer: { ...DEFAULT_KISS_SERVER, channels: ['ch-2'] },
  };
  // CQ is not listed, since ch-2 is left to send it, and ALL names no channel at all. WX counts
  // although it names a second id, because that id belongs to no channel. NET counts for its
  // receiving side alone.
  expect(limitedToChannel('ch-1', config, t as Translate)).toEqual(['Messages', 'Groups (WX, NET)']);
  expect(limitedToChannel('ch-2', config, t as Translate)).toEqual(['KISS server']);
});
