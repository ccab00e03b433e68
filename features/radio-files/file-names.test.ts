import { expect, test } from 'vitest';
import { isShrinkablePhoto, isViewablePicture, isViewableText, radioFileName, shrunkName } from './file-names';
import { startingSize, worthOffering } from './sending/photo-sizes';

test.each([
  ['a/b:c', 'text/plain', 'a-b-c.txt'],
  ['report.final', 'application/pdf', 'report.final'],
  ['', '', 'file'],
  ['photo', 'IMAGE/JPEG', 'photo.jpg'],
  ['x', 'application/octet-stream', 'x'],
  ['../..\\ ', 'text/csv', '..-..-.csv'],
])('"%s" of the type "%s" is sent as "%s"', (name, type, sent) => expect(radioFileName(name, type)).toBe(sent));

test.each([
  ['image/HEIC', true, false, true],
  ['image/gif', true, false, false],
  ['image/svg+xml', false, false, false],
  ['text/html', false, true, false],
  ['application/gpx+xml', false, true, false],
  ['application/pdf', false, false, false],
])('%s', (type, picture, text, photo) => {
  expect([isViewablePicture(type), isViewableText(type), isShrinkablePhoto(type)]).toEqual([picture, text, photo]);
});

test('a smaller copy of a photo is offered where it saves something, beginning with the size chosen last', () => {
  expect(['IMG_0001.HEIC', '.jpg'].map(shrunkName)).toEqual(['IMG_0001.jpg', 'photo.jpg']);
  const photo = { width: 800, height: 1000, bytes: 90_000 };
  expect(worthOffering('medium', photo, 50_000)).toBe(true);
  expect(worthOffering('medium', photo, 90_000)).toBe(false);
  expect(worthOffering('large', photo, 50_000)).toBe(false);
  expect(startingSize('medium', ['small', 'large', 'original'])).toBe('small');
  expect(startingSize('small', ['medium', 'original'])).toBe('medium');
  expect(startingSize('large', ['original'])).toBe('original');
});
