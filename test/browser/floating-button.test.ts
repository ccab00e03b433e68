/*
 * Drags a floating button by mouse and then by touch, and counts its clicks to show that neither
 * drag presses it. The count is kept on the element itself, in the page. Places are compared as
 * rounded centres, which stay the same when the button grows evenly on being lifted.
 */
import { expect, test } from 'vitest';
import { complaintsOf } from './browser';
import { newStation } from './first-steps';

test('a floating button stays where a mouse or a finger lays it, and is pressed by neither', async () => {
  const { host, browser } = await newStation({ callsign: 'N1CALL' });
  const page = await browser.newPage({ viewport: { width: 390, height: 700 }, hasTouch: true });
  const complaints = complaintsOf(page);
  await host.open(page, '/thread/service%3AOTA');
  const button = page.getByRole('button', { name: 'Beacon now' });
  const presses = () => button.evaluate((element) => Number(element.dataset.presses ?? 0));
  await button.evaluate((element) =>
    element.addEventListener('click', () => {
      element.dataset.presses = String(Number(element.dataset.presses ?? 0) + 1);
    }),
  );
  const place = async () => {
    const { x, y, width, height } = (await button.boundingBox())!;
    return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) };
  };
  const size = async () => (await button.boundingBox())!.width;
  // Hovering puts the mouse on the middle of the button, so it moves by as much as the mouse does.
  await button.hover();
  const [home, usual] = [await place(), await size()];
  // A lifted button is wider than usual. Waiting for that keeps a drag from starting before the
  // button has been picked up.
  const isLifted = () => expect.poll(size).toBeGreaterThan(usual);

  await page.mouse.down();
  await isLifted();
  await page.mouse.move(home.x - 100, home.y - 80, { steps: 4 });
  await page.mouse.up();
  const laid = { x: home.x - 100, y: home.y - 80 };
  await expect.poll(place).toEqual(laid);

  const finger = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove', y: number) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: laid.x, y }] });
  await touch('touchStart', laid.y);
  await isLifted();
  // Five steps of 40 make the 200 pixels that are expected below.
  for (let step = 1; step <= 5; step++) await touch('touchMove', laid.y - 40 * step);
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await expect.poll(place).toEqual({ x: laid.x, y: laid.y - 200 });
  expect(await presses()).toBe(0);

  // A plain click shows that the counter works, without which the 0 above would prove nothing.
  await button.click();
  expect(await presses()).toBe(1);
  // Whoever thinks better of it lets the mouse go elsewhere.
  await button.hover();
  await page.mouse.down();
  await page.mouse.move(home.x, home.y);
  await page.mouse.up();
  expect(await presses()).toBe(1);
  expect(complaints).toEqual([]);
});
