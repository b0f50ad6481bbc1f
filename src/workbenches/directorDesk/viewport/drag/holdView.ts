import type { OrbitControls } from 'three/addons/controls/OrbitControls.js';

/** Keeps the viewport's controls from turning the view while the pointer moves something in it. Answers how to end that. */
export function holdView(controls: unknown): () => void {
  const orbit = controls as OrbitControls | null;
  if (!orbit) return () => {};
  orbit.enabled = false;
  return () => {
    orbit.enabled = true;
    // Escape ends a drag while the button is still down. The rest of that press must not turn the view.
    orbit.state = -1;
  };
}
