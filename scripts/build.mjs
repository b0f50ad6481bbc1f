import { buildStudio, installPackages } from './prepare.mjs';

installPackages();
buildStudio();
