import { useEffect } from 'react';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { onWindowEvent } from '@/common/windowEvents';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';

/**
 * Restores the project's canvas when the panel closes. Behind the panel it moves to each new draft. It stays there if
 * the user has gone to a node himself.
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
