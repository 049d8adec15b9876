// Installs what is missing, then lint, types and all tests.
import { installPackages, installTools } from './install.mjs';

installPackages();
installTools();
await import('./check.mjs');
