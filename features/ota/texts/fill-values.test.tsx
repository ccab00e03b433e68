import { screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { Published } from '../../../seam/service';
import { botTalk } from '../../../test/bot-talk';
import { showConfigured } from '../../../test/configured-station';
import { fillIn } from './fill-ins';
import { type OtaOtherStation, useOtaFillValues } from './use-fill-values';

vi.mock('../../../native/place-finder', () => ({
  findPlace: async () => ({ city: 'Anytown', subregion: null, region: 'Maine', country: 'United States' }),
}));

function Message({ text, other }: { readonly text: string; readonly other: OtaOtherStation | null }) {
  return fillIn(text, useOtaFillValues(other));
}

const WHOIS = botTalk('>N2CALL', 'N2CALL: E/SMITH, JOHN A/CA/United States');
const THEM = { callsign: 'N2CALL-7', station: null, grid: 'FN41', country: 'Canada' };

test.each([
  [THEM, '{name}, {distance} from {town} {grid} to {country}', 'John, 111 km from Anytown FN42 to Canada'],
  [null, '{name} CQ from {town}', 'CQ from Anytown'],
])('with %j, "%s" goes out as "%s"', async (other, text, said) => {
  const messagesFor = vi.fn(async () => WHOIS);
  const place = { position: null, measured: null, home: { latitude: 42.5, longitude: -71 } };
  const location = { place: new Published(place) };
  showConfigured(
    <Message text={text} other={other} />,
    { units: 'metric' },
    { messagesFor, ready: true },
    { location },
  );
  await waitFor(() => expect(screen.getByText(said)).toBeTruthy());
});
