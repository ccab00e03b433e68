/*
 * French headings and explanations for when the station is out of reach, can't store, or had
 * trouble with its memory, merged last into the catalog of i18n/fr.ts.
 */
import type { MessageCatalog } from '../catalog';

/**
 * In `turnedAway.detail`, “celui-ci” is the browser that shows the text, not the one that the
 * command may open: the address has to be copied into the former. `mended.settings` tells why the
 * settings are asked for again and has no {file}, unlike `mended.detail`. Apostrophes are
 * typographic (’), as a straight one would end the single-quoted string.
 */
export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'Recherche de la station',
  'thisStation.awaited.detail':
    'Elle ne répond pas. Est-elle en marche ? Cette page reprendra d’elle-même dès qu’elle le sera.',
  'thisStation.turnedAway': 'La station ne connaît plus ce navigateur',
  'thisStation.turnedAway.detail':
    'Tapez « {start} » dans le dossier de Quilvane. Si un autre navigateur s’ouvre, copiez dans celui-ci l’adresse affichée dans le terminal.',
  'thisStation.lost': 'La station ne répond pas',
  'thisStation.lost.detail': 'Cette fenêtre reprendra d’elle-même dès qu’elle répondra.',
  'thisStation.renewed': 'La station démarre sa nouvelle version',
  'thisStation.renewed.detail': 'Cette fenêtre reprendra d’elle-même dans un instant.',
  'thisStation.storesNothing': 'La station ne peut rien enregistrer',
  'thisStation.storesNothing.detail':
    'L’espace de stockage est plein ou en lecture seule. Ce qui arrive n’est ni affiché ni acquitté.',
  'thisStation.mended': 'La mémoire de la station était endommagée',
  'thisStation.mended.detail':
    'Le fichier a été conservé sous le nom {file}. La station continue avec ce qui a pu en être lu.',
  'thisStation.mended.settings':
    'La mémoire de la station était endommagée et ses réglages ne sont plus lisibles : c’est pourquoi elle les redemande. Les messages et les trames qui ont pu être lus sont toujours là.',
  'thisStation.newer': 'Une version plus récente a utilisé la mémoire de cette station',
  'thisStation.newer.detail':
    'Cette version pourrait perdre ce qu’elle ne connaît pas : le fichier a donc d’abord été copié sous le nom {file}.',
};
