// Loaded into the host before its own code: file descriptor 3 closes when whoever started it is gone, even if killed.
const { Socket } = require('node:net')

new Socket({ fd: 3 }).on('error', () => {}).on('close', () => process.exit()).resume()
