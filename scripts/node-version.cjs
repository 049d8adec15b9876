// Loaded before anything else, so it has to run on a Node that knows none of the newer syntax.
const needed = require('../package.json').engines.node.replace('>=', '');
const [major, minor] = needed.split('.').map(Number);
const [ownMajor, ownMinor] = process.versions.node.split('.').map(Number);
if (ownMajor < major || (ownMajor === major && ownMinor < minor)) {
  console.error(`Tavlo needs Node ${needed} or newer, and this is ${process.versions.node}.`);
  process.exit(1);
}
