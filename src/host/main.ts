console.log('Tavrel');
