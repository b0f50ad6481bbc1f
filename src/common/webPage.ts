/** An error page, or an error in JSON or XML. An SVG picture begins otherwise. */
const notMedium = /^\uFEFF?\s*(<!doctype html|<html|<head|<body|\{|(<\?xml[^>]*>\s*)?<error[\s>])/i;

/**
 * Fails for what isn't a medium, given its first bytes. Expired links and networks that want a login answer a page with
 * status 200, whatever type they claim.
 */
export function refuseWebPage(start: Uint8Array): void {
  if (start.length === 0 || notMedium.test(new TextDecoder().decode(start)))
    throw new Error('下载到的不是素材文件，链接可能已失效');
}

export async function refuseWebPageBlob(blob: Blob): Promise<void> {
  refuseWebPage(new Uint8Array(await blob.slice(0, 512).arrayBuffer()));
}
