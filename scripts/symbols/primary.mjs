export const primary = {};
