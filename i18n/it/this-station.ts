/*
 * Italian texts for a station that doesn't answer, no longer knows the browser or has trouble with
 * its memory, merged last into the catalog of i18n/it.ts.
 */
import type { MessageCatalog } from '../catalog';

/**
 * “Memoria” does double duty: in `storesNothing.detail` it is the storage that is full or
 * read-only, in the `mended` and `newer` texts what the station has kept, so a change of the word
 * has to be weighed in each place. “Scriva” and “copi” are the forms for “Lei”. {start} and {file}
 * are placeholders and stay untranslated.
 */
export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'Ricerca della stazione',
  'thisStation.awaited.detail': 'Non risponde. È accesa? Questa pagina riprende da sola appena lo è.',
  'thisStation.turnedAway': 'La stazione non conosce più questo browser',
  'thisStation.turnedAway.detail':
    'Scriva “{start}” nella cartella di Quilvane. Se si apre un altro browser, copi in questo l’indirizzo che appare nel terminale.',
  'thisStation.lost': 'La stazione non risponde',
  'thisStation.lost.detail': 'Questa finestra riprende da sola appena risponde.',
  'thisStation.renewed': 'La stazione avvia la nuova versione',
  'thisStation.renewed.detail': 'Questa finestra riprende da sola tra un momento.',
  'thisStation.storesNothing': 'La stazione non può salvare nulla',
  'thisStation.storesNothing.detail':
    'La memoria è piena o in sola lettura. Ciò che arriva non viene né mostrato né confermato.',
  'thisStation.mended': 'La memoria della stazione era danneggiata',
  'thisStation.mended.detail':
    'Il file è stato conservato come {file}. La stazione prosegue con quanto è stato possibile leggerne.',
  'thisStation.mended.settings':
    'La memoria della stazione era danneggiata e le sue impostazioni non sono più leggibili: per questo vengono chieste di nuovo. I messaggi e i pacchetti che è stato possibile leggere ci sono ancora.',
  'thisStation.newer': 'Una versione più recente ha usato la memoria di questa stazione',
  'thisStation.newer.detail':
    'Questa versione potrebbe perdere ciò che non conosce, perciò il file è stato prima copiato come {file}.',
};
