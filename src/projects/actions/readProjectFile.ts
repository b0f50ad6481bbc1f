import { errorMessage } from '@/common/errors';
import { type ForeignProject, readForeignBody } from '../bodies/storedBody';
import type { ProjectPackages } from '../packages/projectPackages';

/** A project's JSON file or a project package, whatever its name. Fails for every other file. */
export async function readProjectFile(
  file: File,
  { importProjectPackage }: Pick<ProjectPackages, 'importProjectPackage'>,
): Promise<ForeignProject> {
  const isArchive = (await file.slice(0, 2).text()) === 'PK';
  if (isArchive) return importProjectPackage(file);
  const project = readForeignBody(JSON.parse(await file.text()));
  if (!project) throw new Error('no canvas in the file');
  return project;
}

/** What the user reads when an import has failed: whether it was the file, its age or the disk. */
export function describeImportFailure(error: unknown): string {
  // The parser's message quotes a text that isn't JSON, Chinese words as well.
  const message = error instanceof SyntaxError ? '' : errorMessage(error);
  if (/[\u4e00-\u9fff]/.test(message)) return message;
  if (message.startsWith('Unsupported project package version')) {
    return '项目包由较新版本的 Tavrel 导出，请先更新 Tavrel';
  }
  if (/^(E[A-Z]+:|No local storage root)/.test(message)) {
    return `素材无法写入存储路径，请检查磁盘空间，或重新连接存储路径所在的磁盘（${message}）`;
  }
  return '文件不是 Tavrel 项目，或者已经损坏';
}
