import type { FindCountry, FindPlace, FindTowns } from './api';

/** Names are for people, who look at a page. */
export const findPlace: FindPlace = async () => null;

export const findTowns: FindTowns = async () => [];

export const findCountry: FindCountry = async () => null;
