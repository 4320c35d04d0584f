// Run by npm after each installation, also for who installs by hand.
import { noteInstallation } from './setup.mjs';

noteInstallation();
