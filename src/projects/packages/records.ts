export const packageMimeType = 'application/vnd.corvane.project-package';
export const packageExtension = 'cvpkg';
export const packageFormat = 'corvane-project-package';
export const bundleVersion = 1;
export const manifestEntry = 'manifest.json';
export const projectEntry = 'project.json';

const bundlePrefix = 'corvane-package://';

/** How node data in a package name one of its media. */
export const bundleUriOf = (archivePath: string): string => `${bundlePrefix}${archivePath}`;

export interface PackageAsset {
  bundleUri: string;
  /** "assets/", the hash, a dot and the extension. */
  archivePath: string;
  hash: string;
  mimeType: string;
  /** Without the dot. */
  extension: string;
  size: number;
}

export interface ProjectPackageManifest {
  format: string;
  bundleVersion: number;
  appVersion: string;
  createdAt: number;
  projectName: string;
  nodeCount: number;
  connectionCount: number;
  assets: PackageAsset[];
}
