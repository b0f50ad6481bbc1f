import type { SandboxContext } from '../../context';
import { addComicConfigRoutes } from './config';
import { addComicTexts } from './plans';
import { addSharePageRoutes } from './sharePages';

/** What the comic workbench asks its services for. */
export function addComicRoutes(context: SandboxContext): void {
  addComicConfigRoutes(context);
  addSharePageRoutes(context);
  addComicTexts(context);
}
