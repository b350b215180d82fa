/*
 * Gives the capture page four calls to the main process without handing it `ipcRenderer`; `still`
 * and `finish` return an answer, the others just send.
 */
import { contextBridge, ipcRenderer } from 'electron';
import { type CaptureTool, captureChannels } from '../core/captureChannels.ts';

const tool: CaptureTool = {
  still: () => ipcRenderer.invoke(captureChannels.still),
  ready: () => ipcRenderer.send(captureChannels.ready),
  finish: (how, picture) => ipcRenderer.invoke(captureChannels.finish, how, picture),
  cancel: () => ipcRenderer.send(captureChannels.cancel),
};
contextBridge.exposeInMainWorld('captureTool', tool);
