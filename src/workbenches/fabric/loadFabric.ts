/**
 * The 2D object library, set up as the studio uses it. It is large: load it when the user opens a canvas, and import
 * only its types.
 */
export async function loadFabric(): Promise<typeof import('fabric')> {
  return (await import('./configuredFabric')).fabric;
}
