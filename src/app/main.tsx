document.getElementById('root')!.textContent = 'Corvale';
