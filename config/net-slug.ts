/** The form of a net's name in addresses. */
export const NET_SLUG = /^[a-z0-9][a-z0-9-]{0,62}$/;
