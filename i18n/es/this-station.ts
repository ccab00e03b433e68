/*
 * Spanish texts on the state of the user's own station: being looked for, silent, restarting,
 * unable to store, or back with a damaged memory or one that a newer version has used. i18n/es.ts
 * spreads them in after its other sections, so a key that also stood in one of those would take
 * its text from here, without an error.
 */
import type { MessageCatalog } from '../catalog';

/**
 * A key ending in `.detail` carries on from the heading of the same name. {start} and {file} are
 * placeholders, so they keep their spelling.
 */
export const thisStation: MessageCatalog = {
  'thisStation.awaited': 'Buscando la estación',
  'thisStation.awaited.detail': 'No contesta. ¿Está en marcha? Esta página continúa por sí sola en cuanto lo esté.',
  'thisStation.turnedAway': 'La estación ya no conoce este navegador',
  'thisStation.turnedAway.detail':
    'Escriba “{start}” en la carpeta de Quilvane. Si se abre otro navegador, copie en este la dirección que aparece en el terminal.',
  'thisStation.lost': 'La estación no contesta',
  'thisStation.lost.detail': 'Esta ventana continúa por sí sola en cuanto conteste.',
  'thisStation.renewed': 'La estación está iniciando su nueva versión',
  'thisStation.renewed.detail': 'Esta ventana continúa por sí sola en un momento.',
  'thisStation.storesNothing': 'La estación no puede guardar nada',
  'thisStation.storesNothing.detail':
    'El almacenamiento está lleno o es de solo lectura. Lo que llega no se muestra ni se confirma.',
  'thisStation.mended': 'La memoria de la estación estaba dañada',
  'thisStation.mended.detail':
    'El archivo se ha guardado como {file}. La estación sigue con lo que se pudo leer de él.',
  'thisStation.mended.settings':
    'La memoria de la estación estaba dañada y sus ajustes ya no se pueden leer, por eso se los vuelve a pedir. Los mensajes y paquetes que se pudieron leer siguen ahí.',
  'thisStation.newer': 'Una versión más reciente ha usado la memoria de esta estación',
  'thisStation.newer.detail':
    'Esta versión podría perder lo que no conoce, así que antes se ha copiado el archivo como {file}.',
};
