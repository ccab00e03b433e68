/** Whether the Node.js that runs this also runs where it was not installed. Some systems build theirs in pieces. */
export function isMovableNode() {
  return Object.entries(process.config.variables).every(([name, value]) => !name.startsWith('node_shared') || !value);
}
