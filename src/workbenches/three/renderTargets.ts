import {
  type Camera,
  Color,
  type ColorRepresentation,
  LinearFilter,
  LinearMipmapLinearFilter,
  Mesh,
  NoColorSpace,
  OrthographicCamera,
  PlaneGeometry,
  type Scene,
  ShaderMaterial,
  SRGBColorSpace,
  Texture,
  type WebGLRenderer,
  WebGLRenderTarget,
  type Wrapping,
} from 'three';

interface UploadOptions {
  mipmaps?: boolean;
  /** How the texture continues beyond its left and right edge. */
  wrapS?: Wrapping;
  anisotropy?: number;
}

/** Draws into a target, and restores the renderer's own target afterwards. */
function drawInto(renderer: WebGLRenderer, target: WebGLRenderTarget, draw: () => void) {
  const previous = renderer.getRenderTarget();
  renderer.setRenderTarget(target);
  try {
    draw();
  } finally {
    renderer.setRenderTarget(previous);
  }
}

/**
 * Loads a picture onto the graphics card, as a texture that materials show in its true colours. The bitmap must be
 * upside down, as `rasterizeImage` makes it with `flipY`, and is closed afterwards. The caller disposes the target.
 */
export function uploadBitmapToSrgbTarget(
  renderer: WebGLRenderer,
  bitmap: ImageBitmap,
  { mipmaps = false, wrapS, anisotropy }: UploadOptions = {},
): WebGLRenderTarget {
  const texture = new Texture(bitmap);
  Object.assign(texture, {
    flipY: false,
    generateMipmaps: false,
    minFilter: LinearFilter,
    needsUpdate: true,
  });
  const target = new WebGLRenderTarget(bitmap.width, bitmap.height, {
    colorSpace: SRGBColorSpace,
    depthBuffer: false,
    generateMipmaps: mipmaps,
    minFilter: mipmaps ? LinearMipmapLinearFilter : LinearFilter,
    wrapS,
    anisotropy,
  });
  // The target encodes colours when they are written, so the shader decodes them first.
  const material = new ShaderMaterial({
    uniforms: { picture: { value: texture } },
    vertexShader: `
      varying vec2 at;
      void main() {
        at = uv;
        gl_Position = vec4(position.xy, 0.0, 1.0);
      }`,
    fragmentShader: `
      uniform sampler2D picture;
      varying vec2 at;
      void main() {
        gl_FragColor = sRGBTransferEOTF(texture2D(picture, at));
      }`,
    depthTest: false,
    depthWrite: false,
  });
  const quad = new Mesh(new PlaneGeometry(2, 2), material);
  try {
    drawInto(renderer, target, () => renderer.render(quad, new OrthographicCamera(-1, 1, 1, -1, 0, 1)));
    return target;
  } catch (error) {
    target.dispose();
    throw error;
  } finally {
    quad.geometry.dispose();
    material.dispose();
    texture.dispose();
    bitmap.close();
  }
}

interface RenderOptions {
  width: number;
  height: number;
  /** The background colour. By default the renderer's own settings apply. */
  clearColor?: ColorRepresentation;
  srgb?: boolean;
}

/** Renders a camera's view as a bitmap of any size. The page isn't blocked while the pixels are read back. */
export async function renderSceneToBitmap(
  renderer: WebGLRenderer,
  scene: Scene,
  camera: Camera,
  { width, height, clearColor, srgb = false }: RenderOptions,
): Promise<ImageBitmap> {
  const target = new WebGLRenderTarget(width, height, {
    samples: 4,
    colorSpace: srgb ? SRGBColorSpace : NoColorSpace,
  });
  function draw() {
    if (clearColor === undefined) return renderer.render(scene, camera);
    const color = renderer.getClearColor(new Color());
    const alpha = renderer.getClearAlpha();
    renderer.setClearColor(clearColor, 1);
    try {
      renderer.render(scene, camera);
    } finally {
      renderer.setClearColor(color, alpha);
    }
  }
  try {
    drawInto(renderer, target, draw);
    const pixels = new Uint8ClampedArray(width * height * 4);
    await renderer.readRenderTargetPixelsAsync(target, 0, 0, width, height, pixels);
    // The graphics card delivers the rows from the bottom up.
    return await createImageBitmap(new ImageData(pixels, width, height), { imageOrientation: 'flipY' });
  } finally {
    target.dispose();
  }
}
