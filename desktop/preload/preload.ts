/*
 * Exposes the message bridge to the isolated page, with a flag that says the shell is there.
 */
import { contextBridge, ipcRenderer } from 'electron';
import { createBridge } from '../core/bridge.ts';

contextBridge.exposeInMainWorld('poweredByShell', true);
contextBridge.exposeInMainWorld('ipc', createBridge(ipcRenderer));
