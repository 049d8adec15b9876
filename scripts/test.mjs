// Installs what is missing, then lint, types and all tests.
import { installBrowser, installPackages } from './install.mjs';

installPackages();
installBrowser();
await import('./check.mjs');
