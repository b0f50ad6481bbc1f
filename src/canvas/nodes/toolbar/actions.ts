import type { CanvasNodeData } from '@/canvas/model/records';
import type { NodeRegistry } from '../registry/nodeRegistry';
import type { ToolbarNode } from '../registry/records';
import { downloadAction, imageTools, saveAction } from './imageTools';
import { audioTools, videoTools } from './mediaTools';
import type { NodeToolbarAction, ToolbarKind } from './records';

type Handlers = NodeRegistry['toolbarActions'];

const toolsByKind = { image: imageTools, video: videoTools, audio: audioTools };

/** A picture beside a film or a sound is only its cover. */
export const toolbarKindOf = ({ video, audio }: CanvasNodeData): ToolbarKind =>
  video ? 'video' : audio ? 'audio' : 'image';

/** The actions that somebody carries out. */
function switchedOn(actions: NodeToolbarAction[], handlers: Handlers): NodeToolbarAction[] {
  return actions.flatMap(action => {
    const handler = handlers[action.id];
    if (!handler) return [];
    const isAvailable = (node: ToolbarNode) =>
      isActionAvailable(action, node) && isActionAvailable(handler, node);
    return { ...action, ...handler, isAvailable };
  });
}

export const isActionAvailable = (action: Pick<NodeToolbarAction, 'isAvailable'>, node: ToolbarNode) =>
  action.isAvailable?.(node) ?? true;

/** The actions that the user may pin for a kind, in the default order. */
export const listActions = (kind: ToolbarKind, handlers: Handlers) => switchedOn(toolsByKind[kind], handlers);

/** Pictures have these among their customisable actions. */
export const listFixedActions = (kind: ToolbarKind, handlers: Handlers) =>
  kind === 'image' ? [] : switchedOn([saveAction, downloadAction], handlers);
