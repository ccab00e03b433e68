/** Importing a font's file gives a page its address. */
declare module '*.woff2' {
  const address: unknown;
  export default address;
}
