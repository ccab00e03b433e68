/** Whether the Node.js that runs this also runs where it was not installed. Some systems build theirs in pieces. */
export function isMovableNode() {
  const { variables } = process.config;
  // Since Node.js 24 there are lists among them, also where nothing is in pieces.
  return !Object.keys(variables).some((name) => name.startsWith('node_shared') && variables[name] === true);
}
