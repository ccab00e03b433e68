/*
 * Malay texts for waiting on the station, getting this browser known to it again and learning what
 * happened to its memory, merged last into the catalog of i18n/ms.ts.
 */
import type { MessageCatalog } from '../catalog';

/**
 * The `awaited` text speaks of a page (“Halaman ini”), `lost` and `renewed` of a window
 * (“Tetingkap ini”), so the two words aren't interchangeable. “Dahulu” in `newer.detail` carries
 * the point of that text: the copy named {file} was made first, before this version could lose
 * what it doesn't know. The quotes around {start} mark what is to be typed.
 */
export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'Mencari stesen',
  'thisStation.awaited.detail':
    'Stesen tidak menjawab. Adakah ia sedang berjalan? Halaman ini akan bersambung sendiri sebaik sahaja ia menjawab.',
  'thisStation.turnedAway': 'Stesen tidak lagi mengenali pelayar ini',
  'thisStation.turnedAway.detail':
    'Taip “{start}” dalam folder Quilvane. Jika pelayar lain dibuka, salin alamat di terminal ke dalam pelayar ini.',
  'thisStation.lost': 'Stesen tidak menjawab',
  'thisStation.lost.detail': 'Tetingkap ini akan bersambung sendiri sebaik sahaja stesen menjawab.',
  'thisStation.renewed': 'Stesen sedang memulakan versi baharunya',
  'thisStation.renewed.detail': 'Tetingkap ini akan bersambung sendiri sebentar lagi.',
  'thisStation.storesNothing': 'Stesen tidak dapat menyimpan apa-apa',
  'thisStation.storesNothing.detail':
    'Storannya penuh atau telah menjadi baca sahaja. Apa-apa yang tiba tidak ditunjukkan dan tidak disahkan.',
  'thisStation.mended': 'Memori stesen telah rosak',
  'thisStation.mended.detail':
    'Fail itu disimpan sebagai {file}. Stesen berjalan dengan apa yang masih dapat dibaca daripadanya.',
  'thisStation.mended.settings':
    'Memori stesen telah rosak dan tetapannya tidak dapat dibaca lagi, jadi stesen memintanya semula. Mesej dan paket yang masih dapat dibaca tetap ada.',
  'thisStation.newer': 'Versi yang lebih baharu telah menggunakan memori stesen ini',
  'thisStation.newer.detail':
    'Versi ini mungkin kehilangan perkara yang tidak dikenalinya, jadi fail itu disalin dahulu sebagai {file}.',
};
