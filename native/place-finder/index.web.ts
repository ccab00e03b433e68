import type { FindCountry, FindPlace, FindTowns, TownTiles } from './api';
import { addressIn, countryIn } from './gazetteer';
import { townTilesAddress } from './town-address';
import { townsNamed } from './town-search';
import { worldTowns } from './world-towns';

/** Browsers have no geocoder. The page brings a list of the world's towns, which tells nobody where the user looks. */
export const findPlace: FindPlace = async (latitude, longitude) => addressIn(await worldTowns(), latitude, longitude);

export const findTowns: FindTowns = async (name) => townsNamed(await worldTowns(), name);

export const findCountry: FindCountry = async (code) => countryIn(await worldTowns(), code);

export const townTiles: TownTiles = townTilesAddress;
