let isPresent: boolean | undefined;

function askForGraphicsCard(): boolean {
  const gl = document.createElement('canvas').getContext('webgl', { failIfMajorPerformanceCaveat: true });
  if (!gl) return false;
  const names = gl.getExtension('WEBGL_debug_renderer_info');
  const renderer = String(gl.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER));
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  return !/swiftshader|llvmpipe|software|basic render/i.test(renderer);
}

/** False where the processor draws the window: in a virtual machine, over a remote desktop, with a refused driver. */
export function hasGraphicsCard(): boolean {
  isPresent ??= askForGraphicsCard();
  return isPresent;
}
