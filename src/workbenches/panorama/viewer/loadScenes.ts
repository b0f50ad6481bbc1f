/** The 3D library comes when the first panorama opens, and not with the viewer's own code, which loads ahead. */
export const loadSphere = async () => (await import('./sphereScene')).openSphere;
export const loadStrip = async () => (await import('./stripScene')).openStrip;
