export const alternate = {};
