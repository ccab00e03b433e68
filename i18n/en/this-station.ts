/** What screens say about the station that they belong to. */
export const thisStation = {
  'thisStation.awaited': 'Looking for the station',
  'thisStation.awaited.detail': 'It doesn’t answer. Is it running? This page goes on by itself as soon as it is.',
  'thisStation.turnedAway': 'The station no longer knows this browser',
  'thisStation.turnedAway.detail':
    'Type “{start}” in Quilvane’s folder. If another browser opens, copy the address from the terminal into this one.',
  'thisStation.lost': 'The station doesn’t answer',
  'thisStation.lost.detail': 'This window goes on by itself as soon as it does.',
  'thisStation.renewed': 'The station is starting its new version',
  'thisStation.renewed.detail': 'This window goes on by itself in a moment.',
  'thisStation.storesNothing': 'The station can’t save anything',
  'thisStation.storesNothing.detail':
    'Its storage is full or has become read-only. What comes in is neither shown nor acknowledged.',
  'thisStation.mended': 'The station’s memory was damaged',
  'thisStation.mended.detail': 'The file was kept as {file}. The station goes on with what could be read of it.',
  'thisStation.mended.settings':
    'The station’s memory was damaged and its settings can no longer be read, so it asks for them again. The messages and packets that could be read are still there.',
  'thisStation.newer': 'A newer version has used this station’s memory',
  'thisStation.newer.detail': 'This version may lose what it doesn’t know, so the file was copied first, as {file}.',
} as const;
