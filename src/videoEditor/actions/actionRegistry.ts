import type { ActionArgs, EditorAction } from './editorActions';

/** Menus and buttons give none. */
export type ActionTrigger = 'keypress';

export type ActionHandler<Action extends EditorAction> = (
  args?: ActionArgs<Action>,
  trigger?: ActionTrigger,
) => void;

const handlersByAction = new Map<EditorAction, readonly unknown[]>();

/** Answers how to unbind it. */
export function bindAction<Action extends EditorAction>(
  action: Action,
  handler: ActionHandler<Action>,
): () => void {
  handlersByAction.set(action, [...(handlersByAction.get(action) ?? []), handler]);
  return () => unbindAction(action, handler);
}

export function unbindAction<Action extends EditorAction>(
  action: Action,
  handler: ActionHandler<Action>,
): void {
  const others = handlersByAction.get(action)?.filter(other => other !== handler);
  if (others?.length) handlersByAction.set(action, others);
  else handlersByAction.delete(action);
}

/** Calls the action's handlers in the order in which they were bound. */
export function invokeAction<Action extends EditorAction>(
  action: Action,
  args?: ActionArgs<Action>,
  trigger?: ActionTrigger,
): void {
  for (const handler of handlersByAction.get(action) ?? []) (handler as ActionHandler<Action>)(args, trigger);
}
