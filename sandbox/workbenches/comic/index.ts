import type { SandboxContext } from '../../context';
import { addComicConfigRoutes } from './config';
import { addComicTexts } from './plans';
import { addSharePageRoutes } from './sharePages';

/** The services of the comic workbench. */
export function addComicRoutes(context: SandboxContext): void {
  addComicConfigRoutes(context);
  addSharePageRoutes(context);
  addComicTexts(context);
}
