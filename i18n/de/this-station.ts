import type { MessageCatalog } from '../catalog';

export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'Suche die Station',
  'thisStation.awaited.detail':
    'Sie antwortet nicht. Läuft sie? Diese Seite macht von selbst weiter, sobald sie da ist.',
  'thisStation.turnedAway': 'Die Station kennt diesen Browser nicht mehr',
  'thisStation.turnedAway.detail':
    'Geben Sie im Ordner von Quilvane „{start}“ ein. Öffnet sich ein anderer Browser, kopieren Sie die Adresse aus dem Terminal in diesen.',
  'thisStation.lost': 'Die Station antwortet nicht',
  'thisStation.lost.detail': 'Dieses Fenster macht von selbst weiter, sobald sie wieder antwortet.',
  'thisStation.renewed': 'Die Station startet ihre neue Version',
  'thisStation.renewed.detail': 'Dieses Fenster macht gleich von selbst weiter.',
  'thisStation.storesNothing': 'Die Station kann nichts speichern',
  'thisStation.storesNothing.detail':
    'Der Speicher ist voll oder schreibgeschützt. Was ankommt, wird weder angezeigt noch bestätigt.',
  'thisStation.mended': 'Der Speicher der Station war beschädigt',
  'thisStation.mended.detail':
    'Die Datei wurde als {file} aufgehoben. Die Station macht mit dem weiter, was davon zu lesen war.',
  'thisStation.mended.settings':
    'Der Speicher der Station war beschädigt, und ihre Einstellungen sind nicht mehr lesbar. Deshalb fragt sie noch einmal danach. Nachrichten und Pakete, die noch zu lesen waren, sind weiterhin da.',
  'thisStation.newer': 'Eine neuere Version hat den Speicher dieser Station benutzt',
  'thisStation.newer.detail':
    'Was diese Version nicht kennt, könnte dabei verloren gehen. Die Datei wurde deshalb vorher als {file} kopiert.',
};
