import type { CanvasSize } from '../../../model/project';
import { needsAveraging } from '../placement';
import type { TextureSource } from '../records';
import { hasSameSize, stageTextureSource } from '../surfaces';
import { VERTEX_SHADER } from './shaders';

export interface GlTexture extends CanvasSize {
  handle: WebGLTexture;
  hasMipmaps: boolean;
}

/** A texture that can be drawn into. */
export interface GlTarget extends GlTexture {
  framebuffer: WebGLFramebuffer;
}

interface DrawCall {
  target: GlTarget;
  textures: Record<string, GlTexture>;
  uniforms: Record<string, number | [number, number]>;
}

/** The few uses of WebGL that composing needs. All that it made dies with a lost context. */
export function createGlDevice(gl: WebGL2RenderingContext) {
  const { TEXTURE_2D, RGBA, UNSIGNED_BYTE } = gl;
  const maxSide: number = gl.getParameter(gl.MAX_TEXTURE_SIZE);
  gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
  gl.blendFunc(gl.ONE, gl.ONE_MINUS_SRC_ALPHA);

  function createTexture(): GlTexture {
    const handle = gl.createTexture();
    gl.bindTexture(TEXTURE_2D, handle);
    gl.texParameteri(TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texParameteri(TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return { handle, width: 0, height: 0, hasMipmaps: false };
  }

  function createTarget(): GlTarget {
    const target = { ...createTexture(), framebuffer: gl.createFramebuffer() };
    gl.bindFramebuffer(gl.FRAMEBUFFER, target.framebuffer);
    gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, TEXTURE_2D, target.handle, 0);
    return target;
  }

  function upload(texture: GlTexture, source: TextureSource): void {
    const size = { width: Math.min(source.width, maxSide), height: Math.min(source.height, maxSide) };
    const fitting = stageTextureSource({ source, ...size, label: 'texture upload' });
    gl.bindTexture(TEXTURE_2D, texture.handle);
    gl.texImage2D(TEXTURE_2D, 0, RGBA, RGBA, UNSIGNED_BYTE, fitting);
    Object.assign(texture, size, { hasMipmaps: false });
  }

  /** Makes the target the one that is drawn into, at that size. */
  function open(target: GlTarget, { width, height }: CanvasSize = target): GlTarget {
    if (!hasSameSize(target, { width, height })) {
      gl.bindTexture(TEXTURE_2D, target.handle);
      gl.texImage2D(TEXTURE_2D, 0, RGBA, width, height, 0, RGBA, UNSIGNED_BYTE, null);
    }
    gl.bindFramebuffer(gl.FRAMEBUFFER, target.framebuffer);
    gl.viewport(0, 0, width, height);
    return Object.assign(target, { width, height, hasMipmaps: false });
  }

  /** Chooses the filter for reading the texture at that size. */
  function filteredFor(texture: GlTexture, size: CanvasSize): GlTexture {
    const averages = needsAveraging({ from: texture, to: size });
    gl.bindTexture(TEXTURE_2D, texture.handle);
    if (averages && !texture.hasMipmaps) gl.generateMipmap(TEXTURE_2D);
    texture.hasMipmaps ||= averages;
    gl.texParameteri(TEXTURE_2D, gl.TEXTURE_MIN_FILTER, averages ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR);
    return texture;
  }

  /** Into another target, or the right way up onto the canvas. */
  function copy(from: GlTarget, to: GlTarget | null): void {
    const { width, height } = from;
    if (to) open(to, from);
    gl.bindFramebuffer(gl.READ_FRAMEBUFFER, from.framebuffer);
    gl.bindFramebuffer(gl.DRAW_FRAMEBUFFER, to?.framebuffer ?? null);
    const [firstRow, lastRow] = to ? [0, height] : [height, 0];
    gl.blitFramebuffer(0, 0, width, height, 0, firstRow, width, lastRow, gl.COLOR_BUFFER_BIT, gl.NEAREST);
  }

  /** Answers how to draw over a whole target with that fragment shader. */
  function createProgram(fragmentShader: string, { blends }: { blends: boolean }) {
    const program = gl.createProgram();
    for (const [type, text] of [
      [gl.VERTEX_SHADER, VERTEX_SHADER],
      [gl.FRAGMENT_SHADER, fragmentShader],
    ] as const) {
      const shader = gl.createShader(type) as WebGLShader;
      gl.shaderSource(shader, text);
      gl.compileShader(shader);
      gl.attachShader(program, shader);
    }
    gl.linkProgram(program);
    if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
      throw new Error(`合成器的着色器编译失败：${gl.getProgramInfoLog(program)}`);
    }
    const locations: Record<string, WebGLUniformLocation | null> = {};
    const locate = (name: string) => (locations[name] ??= gl.getUniformLocation(program, name));

    return ({ target, textures, uniforms }: DrawCall) => {
      open(target);
      gl.useProgram(program);
      if (blends) gl.enable(gl.BLEND);
      else gl.disable(gl.BLEND);
      Object.entries(textures).forEach(([name, { handle }], unit) => {
        gl.activeTexture(gl.TEXTURE0 + unit);
        gl.bindTexture(TEXTURE_2D, handle);
        gl.uniform1i(locate(name), unit);
      });
      gl.uniform2f(locate('u_size'), target.width, target.height);
      for (const [name, value] of Object.entries(uniforms)) {
        if (typeof value === 'number') gl.uniform1f(locate(name), value);
        else gl.uniform2fv(locate(name), value);
      }
      gl.drawArrays(gl.TRIANGLES, 0, 3);
    };
  }

  return { gl, createTexture, createTarget, createProgram, upload, open, filteredFor, copy };
}
