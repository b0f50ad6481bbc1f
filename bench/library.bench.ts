/*
 * Runs the two library measurements in turn, each in its own studio.
 */
import { measureProjectPush } from './library/projectPush';
import { measureLibraryWindow } from './library/window';

await measureLibraryWindow();
await measureProjectPush();
