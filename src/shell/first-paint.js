// Runs before anything is drawn, so that no dark page flashes white and no business's colour comes late.
try {
  const { dataset, style } = document.documentElement
  const theme = localStorage.getItem('wf-theme')
  const accent = localStorage.getItem('wf_accent')
  if (theme === 'dark' || theme === 'light') dataset.theme = theme
  // Whoever is still signed in passes through the sign-in page without its form flashing by.
  if (Object.keys(localStorage).some((key) => /^sb-.+-auth-token$/.test(key))) dataset.signedIn = ''
  if (accent) for (const colour of ['--accent', '--ic']) style.setProperty(colour, accent)
} catch {
  // A device that remembers nothing shows the product's own look.
}
