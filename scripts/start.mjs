/** `npm start`. Some systems bring a Node.js that is too old to read the other scripts, and would only say where it stops. */
if (Number(process.versions.node.split('.')[0]) < 16) {
  console.error(`This is Node.js ${process.versions.node}; Quilvane needs 20.19 or newer.`);
  process.exit(1);
}
void import('./start-station.mjs');
