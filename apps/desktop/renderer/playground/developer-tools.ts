const ADDRESS = 'http://localhost:8097'

/** React's own developer tools, which a developer starts beside the gallery: `npx react-devtools`. */
export function loadDeveloperTools(): Promise<void> {
  const script = document.createElement('script')
  script.src = ADDRESS
  return new Promise((resolve) => {
    script.onload = script.onerror = () => resolve()
    document.head.append(script)
  })
}
