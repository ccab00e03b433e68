import type { Href } from 'expo-router';

/** In the place of an id: a packet that isn't kept yet. */
export const NEW_PACKET = 'new';

/** The page that a packet is written on. */
export function packetHref(id: string, params: { readonly template?: string; readonly packet?: string } = {}): Href {
  return { pathname: '/packet-composer/[id]', params: { id, ...params } };
}
