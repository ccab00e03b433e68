import type { FindPlace, TownTiles } from './api';
import { addressIn } from './gazetteer';
import { townTilesAddress } from './town-address';
import { worldTowns } from './world-towns';

/** Browsers have no geocoder. The page brings a list of the world's towns, which tells nobody where the user looks. */
export const findPlace: FindPlace = async (latitude, longitude) => addressIn(await worldTowns(), latitude, longitude);

export const townTiles: TownTiles = townTilesAddress;
