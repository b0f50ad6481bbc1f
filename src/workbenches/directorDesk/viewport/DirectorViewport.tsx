/** The scene in 3D, with all that lies over it. */
export function DirectorViewport() {
  return null;
}
