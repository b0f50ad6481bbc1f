/** Loads the 3D library when the first panorama opens. The viewer's own code, which loads ahead, doesn't include it. */
export const loadSphere = async () => (await import('./sphereScene')).openSphere;
export const loadStrip = async () => (await import('./stripScene')).openStrip;
