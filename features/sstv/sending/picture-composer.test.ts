/*
 * Tests `PictureComposer` with a picture maker that answers only when the test says so. Each call
 * to `make` leaves an order behind, and the test settles the orders in the sequence it wants to
 * try. What counts is the published composition after that.
 */
import { expect, test } from 'vitest';
import type { SstvPictureToMake } from '../../../links/sound/sstv';
import type { MadePicture } from '../../../native/link-modules/api';
import { DEFAULT_CROP } from '../../../native/picture-maker/crop';
import { PictureComposer, type SstvSendLook } from './picture-composer';

/**
 * The blanks around the text are there on purpose: the first test expects 'Hello' without them.
 */
const LOOK: SstvSendLook = { mode: 'PD120', callsign: 'Q0OWN', text: ' Hello ', cardColour: 0x1f3a5f };

/** A picture maker that finishes when it is told to. */
function composerWithOrders() {
  const orders: { readonly asked: SstvPictureToMake; readonly done: (made: MadePicture | Error) => void }[] = [];
  const composer = new PictureComposer({
    make: (asked) =>
      new Promise((resolve, reject) => {
        // An error passed to `done` makes the picture fail, anything else is the finished picture.
        orders.push({ asked, done: (made) => (made instanceof Error ? reject(made) : resolve(made)) });
      }),
    pick: async (from) => {
      if (from === 'camera') throw new Error('no camera');
      return 'photo.jpg';
    },
  });
  return { composer, orders, state: () => composer.composition.get() };
}

test('of two pictures that are being made only the newer one counts, in whatever order they are ready', async () => {
  const { composer, orders, state } = composerWithOrders();
  const photo = await composer.pickPhoto('photos');
  // Not awaited, as it would wait for an order that nobody has settled yet. The order itself is
  // there as soon as the call returns.
  const first = composer.chooseSource(photo!, LOOK);
  const second = composer.remake({ ...LOOK, callsign: '', text: 'Bye' });
  orders[1]!.done({ uri: 'new.png', photoWidth: 4000, photoHeight: 3000 });
  await second;
  // The older attempt fails after the newer one is done. It is attempt 1 while the count stands at
  // 2, so neither its problem nor an empty preview may reach the composition.
  orders[0]!.done(new Error('out of memory'));
  await first;
  expect(state()).toMatchObject({
    source: { kind: 'photo', uri: 'photo.jpg' },
    preview: 'new.png',
    photo: { width: 4000, height: 3000 },
    making: false,
    problem: null,
  });
  // Only words that there are go on the picture, without the blanks around them.
  const words = orders.map(({ asked }) => JSON.parse(asked.markupJson).map((item: { text: string }) => item.text));
  expect(words).toEqual([['Q0OWN', 'Hello'], ['Bye']]);
});

test('a new source begins with its own markup, and a picture that could not be made leaves none to send', async () => {
  const { composer, orders, state } = composerWithOrders();
  const photo = composer.chooseSource({ kind: 'received', uri: 'heard.png' }, LOOK);
  orders[0]!.done({ uri: 'made.png', photoWidth: 640, photoHeight: 496 });
  await photo;
  const edited = composer.applyEdit({ zoom: 2, centreX: 0.4, centreY: 0.5 }, [], LOOK);
  expect(orders[1]!.asked).toMatchObject({ source: 'heard.png', zoom: 2, centreX: 0.4, markupJson: '' });
  orders[1]!.done({ uri: 'edited.png', photoWidth: 640, photoHeight: 496 });
  await edited;

  const card = composer.chooseSource({ kind: 'card', uri: '' }, LOOK);
  // Looked at before the card is made: crop, photo and markup are reset when the source is chosen,
  // not when its picture is ready.
  expect(state()).toMatchObject({
    crop: DEFAULT_CROP,
    photo: null,
    markup: [{ align: 'center' }, { align: 'center' }],
  });
  orders[2]!.done(new Error('no canvas'));
  await card;
  // The preview has to go too, or 'edited.png' would still stand there as the picture to send.
  expect(state()).toMatchObject({ preview: null, making: false, problem: 'no canvas' });

  expect(await composer.pickPhoto('camera')).toBeNull();
  expect(state()).toMatchObject({ source: { kind: 'card' }, problem: 'no camera' });
});
