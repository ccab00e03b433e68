/** Where the host shows the map of the whole world to its windows. It fetches what they read, each piece once. */
export const PLANET_ADDRESS = '/map-planet';
