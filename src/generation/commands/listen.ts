import { platformHost } from '@/platform/platformHost';

/** Answers the agent runtime's commands, where there is one. The handlers load with the first. Answers how to stop. */
export function startCanvasCommands(): () => void {
  const { onCanvasCommand, replyCanvasCommand } = (platformHost.capabilities.qel && platformHost.qel) || {};
  if (!onCanvasCommand || !replyCanvasCommand) return () => {};
  return onCanvasCommand(async command => {
    const { answerCanvasCommand } = await import('./dispatcher');
    await answerCanvasCommand(command, replyCanvasCommand);
  });
}
