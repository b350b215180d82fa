import type { FastifyRequest } from 'fastify';
import type { Files } from '../files/Files.ts';
import { isPicture } from '../files/fileTypes.ts';
import { Refusal } from './Refusal.ts';

export const LARGEST_FILE_MB = 100;

/** Keeps the form's field "file" and gives its name. */
export async function receiveFile(request: FastifyRequest, files: Files): Promise<string> {
  const part = request.isMultipart() ? await request.file() : undefined;
  if (part?.fieldname !== 'file') throw new Refusal('没有收到文件');
  const name = await files.save(part.file);
  if (!part.file.truncated) return name;
  await files.remove(name);
  throw new Refusal(`文件不能超过 ${LARGEST_FILE_MB} MB`);
}

export async function receivePicture(request: FastifyRequest, files: Files): Promise<string> {
  const name = await receiveFile(request, files);
  if (isPicture(name)) return name;
  await files.remove(name);
  throw new Refusal('请选择图片文件');
}
