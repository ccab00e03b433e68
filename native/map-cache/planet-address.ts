/** Where the host shows the map of the whole world to its windows: behind it stand the three numbers of a tile. */
export const PLANET_ADDRESS = '/map-planet';
