import { useNodeRegistry } from '@/canvas/nodes/registry/nodeRegistry';
import { connectCommandNeighbours } from '@/canvas/view/commands/neighbours';
import { startCanvasCommands } from '@/canvas/view/commands/start';
import { startMediaResults } from '@/canvas/view/results/start';

// For as long as the page lives: a tool may finish after its editor has been left.
startMediaResults();

/** The canvas's keys, menus, drops and pastes, with what they need of later rooms. Answers how to stop. */
export function startCommands(): () => void {
  const disconnect = connectCommandNeighbours({
    hasWorkbench: kind => kind in useNodeRegistry.getState().bodies,
  });
  const stop = startCanvasCommands();
  return () => {
    stop();
    disconnect();
  };
}
