import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  // The same build is opened from a web server and, in the desktop shell, as a local file.
  base: './',
  plugins: [react()],
  build: { target: 'chrome120', chunkSizeWarningLimit: 1200 },
});
