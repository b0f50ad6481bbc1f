import { useEffect } from 'react';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { onWindowEvent } from '@/common/windowEvents';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';

/**
 * The canvas behind the panel moves to show each new draft, which is hidden there. Once the panel closes it
 * stands where the user had left it, unless he has sent something to it.
 */
export function useSteadyCanvas(): void {
  useEffect(() => {
    const view = canvasViewport.current();
    const projectId = currentProject()?.id;
    let hasNewGoal = false;
    const stopListening = onWindowEvent('orvex_focus_node', () => {
      hasNewGoal = true;
    });
    return () => {
      stopListening();
      if (!hasNewGoal && !leftOriginProject(projectId)) canvasViewport.moveTo(view);
    };
  }, []);
}
